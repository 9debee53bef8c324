/**
 * `npm run bench`: what matters on stage, each figure beside the bare cost of the same work, on the same machine in
 * the same run. A topic is a file beside this one; it joins by its line in `topics`.
 */
import { measureEditor } from './editor.ts';
import type { Figure } from './figure.ts';
import { measureGiftList } from './gift-list.ts';
import { measureGifts, measureSiteLine } from './gifts.ts';
import { measurePhonePage } from './phone-page.ts';
import { measureRcon } from './rcon.ts';
import { measureRuleList } from './rule-list.ts';
import { measureServerProcess } from './server-process.ts';
import { measureSetRules } from './set-rules.ts';
import { measureSitePull } from './site-pull.ts';
import { measureTiktok } from './tiktok.ts';
import { measureTyping } from './typing.ts';
import { measureWindow } from './window.ts';

const topics: (() => Promise<Figure[]>)[] = [
  measureServerProcess,
  measureSetRules,
  measureSitePull,
  measureRcon,
  measureGifts,
  measureSiteLine,
  measureTiktok,
  measureGiftList,
  measureWindow,
  measureEditor,
  measureRuleList,
  measureTyping,
  measurePhonePage,
];

for (const measure of topics) {
  for (const { name, unit, ours, bare, aim } of await measure()) {
    const times = (ours / bare).toFixed(2);
    console.log(`${name}: ${ours.toFixed(0)} ${unit}, bare ${bare.toFixed(0)} ${unit}, ${times} times (aim: ${aim})`);
  }
}
