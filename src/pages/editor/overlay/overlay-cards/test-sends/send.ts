import { signal } from '@preact/signals';
import type { CardTest } from '../../../../../rules/overlay/card-definition.ts';
import { PLAT_ALL } from '../../../../../rules/overlay/catalogue/sites.ts';
import { type Platform, platformOf } from '../../../../../rules/platforms.ts';
import { asRecord } from '../../../../../rules/values.ts';
import { remember, remembered } from '../../../saving/browser-storage.ts';
import { ask } from '../../../saving/request.ts';
import { pcToast } from '../../../ui/index.ts';
import { type OverlayCard, overlayCard } from '../card/card.ts';
import { sendCommand } from '../card/commands.ts';
import { chosenGifts } from '../fields/pictures.tsx';
import { filters } from '../find/filters.ts';
import {
  choiceIn,
  ignoresSubscriptions,
  sitesFor,
  type TestBody,
  type TestChoice,
  type Tested,
  testBody,
  testsOf,
} from './test-choice.ts';

const PICKS = 'qvr_test_pick';
const SITE = 'qvr_test_plat';

const picks = signal<unknown>(null);
const site = signal<string | null>(null);

/** For the choices of a former start of the page. */
export function restoreTests(): void {
  site.value = remembered(SITE);
  try {
    picks.value = JSON.parse(remembered(PICKS) ?? '{}');
  } catch {
    picks.value = {};
  }
}

export const testedCard = ({ kind, definition, values }: OverlayCard): Tested => ({
  kind,
  fields: definition.value?.settings ?? [],
  tests: definition.value?.tests ?? [],
  values: values.value,
});

export function choiceOf(card: Tested): TestChoice {
  return choiceIn(picks.value, card);
}

export function chooseTest({ kind }: Tested, choice: TestChoice): void {
  picks.value = { ...asRecord(picks.peek()), [kind.id]: choice };
  remember(PICKS, JSON.stringify(picks.peek()));
}

export function testSites(card: Tested): readonly Platform[] {
  const { sites } = filters.value;
  return sitesFor(card, sites.length > 0 ? PLAT_ALL.filter((one) => sites.includes(one)) : ['tiktok']);
}

/** One for all cards that offer it. */
export function testSite(card: Tested): Platform {
  const sites = testSites(card);
  return sites.find((one) => one === site.value) ?? platformOf(sites[0]);
}

export function setTestSite(chosen: Platform): void {
  site.value = chosen;
  remember(SITE, chosen);
}

/** Previews ask whose gifts they are to show. */
export function previewSite(kind: unknown): Platform {
  const card = overlayCard(String(kind));
  return card ? testSite(testedCard(card)) : 'tiktok';
}

export async function sendChoice(card: OverlayCard, { m, k }: TestChoice): Promise<void> {
  const tested = testedCard(card);
  const test = k === null ? null : (testsOf(tested)[k] ?? null);
  if (test?.act) return pressOwnButton(card, test.act);
  if (card.kind.needApp) return tryOnScreen(card);
  await Promise.all([m !== 'sub' && sendTest(tested, test), m !== 'gift' && sendSubscription(tested)]);
}

async function pressOwnButton(card: OverlayCard, key: string) {
  const { ok, status } = await sendCommand(card, { name: 'act', data: { key } });
  if (!ok) tellFailure(status);
}

/** Those that cover this computer's screen. */
async function tryOnScreen(card: OverlayCard) {
  const { id } = card.kind;
  const isMosaic = id === 'mosaic';
  const answer = isMosaic
    ? await ask<{ app?: boolean }>('POST', '/api/web/mosaic/test', { body: {} })
    : await ask<{ app?: boolean }>('POST', '/api/web/captcha/test', { body: { card: id } });
  if (!answer.ok) {
    if (answer.message) pcToast(answer.message);
    else tellFailure(answer.status);
  } else if (answer.data.app) {
    card.done(isMosaic ? 'パソコンの画面をモザイクにしました' : 'パソコンの全画面に出しました');
  } else {
    card.done(isMosaic ? 'アプリを起動するとパソコンの画面がモザイクになります' : 'アプリを起動すると全画面で出ます');
  }
}

async function sendTest(card: Tested, test: CardTest | null) {
  const body = testBody(card, testSite(card), test, (setting) => chosenGifts.get(`${card.kind.id}::${setting}`));
  const sentFor = await send(body);
  if (body.platform && sentFor && sentFor !== body.platform) {
    pcToast('ログインすると YouTube・Twitch・Kick のギフトでも試せます（いまは TikTok で送りました）');
  }
}

export async function sendSubscription(card: Tested): Promise<void> {
  const platform = testSite(card);
  const body: TestBody = { kind: 'subscribe', target: card.kind.id, ...(platform !== 'tiktok' && { platform }) };
  if ((await send(body)) !== null && ignoresSubscriptions(card)) {
    pcToast('「サブスクでも動かす」などの設定が OFF なので、サブスクでは動きません（ON にすると動きます）');
  }
}

/** Gives the platform whose gift it was, as far as that is told. Null when nothing was sent. */
async function send(body: TestBody): Promise<string | null> {
  const answer = await ask<{ platform?: string }>('POST', '/api/web/test-send', { body });
  if (answer.ok) return answer.data.platform ?? '';
  tellFailure(answer.status);
  return null;
}

function tellFailure(status: number) {
  pcToast(`テスト送信できませんでした（${status || '通信エラー'}）`);
}
