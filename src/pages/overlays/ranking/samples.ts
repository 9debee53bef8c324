import { type RankingViewer, TOTAL_OF } from '../../../rules/overlay/overlay-payload.ts';
import { isRecord, numberOr } from '../../../rules/values.ts';
import type { RankingEntry } from '../shared/page-faces.ts';
import { look } from './look.ts';
import { metric, totalOf } from './metric.ts';

/**
 * Who a preview shows: sample viewers, and what the streamer's test sends add to them. Real viewers stay out of the
 * editor. Tests bring small amounts, so each one also lifts its viewer a place, or it would hardly ever be seen.
 */

/** After a test the samples stand still, so that the test's numbers can be read. */
const HOLD_MS = 7000;
const GROWING = 8;
const GIFTS = [1, 5, 10, 30, 99];

let samples: RankingViewer[] = [];
/** What `samples` was made for. */
let madeFor = '';
/** Each test viewer as last delivered, by name. */
const testers = new Map<string, RankingEntry>();
let testersText = '';
/** What was added to a test viewer's value to lift it, by name. */
const boosts = new Map<string, number>();
/** How many stand before the viewer who was lifted last. */
let place: number | undefined;
let holdUntil = 0;

/** The samples and the test viewers among those who were delivered, the highest first. */
export function previewEntries(delivered: readonly unknown[]): RankingViewer[] {
  makeSamples(look.rankCount);
  const found = delivered.filter(isTester);
  const text = JSON.stringify(found);
  if (text !== testersText) {
    testersText = text;
    noteTesters(found);
  }
  return withTests();
}

function isTester(entry: unknown): entry is RankingEntry {
  if (!isRecord(entry)) return false;
  const isSample = (window.SamplePeople?.indexOf(entry.nickname) ?? -1) >= 0;
  return isSample || /^test[-:]/.test(String(entry.viewerId));
}

function noteTesters(found: readonly RankingEntry[]): void {
  if (found.length === 0) {
    testers.clear();
    forgetBoosts();
    return;
  }
  const risen = found.filter((tester) => totalOf(tester) > totalOf(testers.get(nameOf(tester))));
  if (risen.length > 0) holdUntil = performance.now() + HOLD_MS;
  for (const tester of found) testers.set(nameOf(tester), tester);
  // Several at once are the tests of before, which come when a preview opens.
  if (risen.length === 1 && risen[0]) climbTest(nameOf(risen[0]));
}

function nameOf(tester: RankingEntry): string {
  return tester.nickname ?? '';
}

function forgetBoosts(): void {
  boosts.clear();
  place = undefined;
}

function makeSamples(count: number): void {
  const library = window.SamplePeople;
  const wanted = `${count} ${library ? 'people' : 'letters'}`;
  if (wanted === madeFor) return;
  madeFor = wanted;
  samples = Array.from({ length: Math.max(count, library?.count ?? 0) }, (_, index) => {
    if (library && index < library.count) return sample(library.name(index), library.avatarPath(index));
    return sample(`サンプル${index < 26 ? String.fromCharCode(65 + index) : index + 1}`);
  });
  // They start at 0 again, where an old boost would put a test viewer far ahead.
  forgetBoosts();
}

function sample(nickname: string, avatarUrl: string | null = null): RankingViewer {
  return { viewerId: '', nickname, avatarUrl, giftTotal: 0, likeTotal: 0, commentTotal: 0 };
}

function withTests(): RankingViewer[] {
  const people = samples.map((person) => ({ ...person }));
  for (const [name, tester] of testers) {
    let person = people.find(({ nickname }) => nickname === name);
    if (!person) {
      person = sample(name, tester.avatarUrl);
      people.push(person);
    }
    for (const total of Object.values(TOTAL_OF)) person[total] += numberOr(tester[total], 0);
    person[TOTAL_OF[metric]] += boosts.get(name) ?? 0;
  }
  return people.sort((a, b) => totalOf(b) - totalOf(a));
}

/** To the third place at first, then one higher with each test, up to the first. */
function climbTest(name: string): void {
  const people = withTests();
  const others = people.filter(({ nickname }) => nickname !== name).map(totalOf);
  const value = totalOf(people.find(({ nickname }) => nickname === name));
  const aim = place === undefined ? 2 : Math.max(0, place - 1);
  const ahead = others[aim];
  const lift = Math.max(0, (ahead === undefined ? 0 : ahead + 1) - value);
  if (lift > 0) boosts.set(name, (boosts.get(name) ?? 0) + lift);
  place = Math.min(aim, others.filter((other) => other >= value + lift).length);
}

/** One of the leading samples is given something. False while a test is to be seen. */
export function growSample(): boolean {
  const row = samples[draw(Math.min(look.rankCount, GROWING))];
  if (!row || performance.now() < holdUntil) return false;
  row.giftTotal += GIFTS[draw(GIFTS.length)] ?? 0;
  row.likeTotal += 5 + draw(40);
  row.commentTotal += 1;
  return true;
}

function draw(choices: number): number {
  return Math.floor(Math.random() * choices);
}
