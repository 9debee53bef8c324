import { isRecord } from '../../../rules/values.ts';
import { element, type RankingEntry } from '../shared/page-faces.ts';
import { look } from './look.ts';
import { totalOf } from './metric.ts';
import { animateFrom, snapshotItems } from './motion.ts';
import { make, makePodiumCard, makeRow, type Place } from './rows.ts';

/** What is on screen, as a text: hosts may change one object in place and draw it again. */
let signature = '';
let places: readonly Place[] = [];

/** Draws as many ranks as the look has, the highest first. What would look the same isn't drawn again. */
export function renderRows(entries: readonly unknown[]): void {
  if (!look.rankEnabled) {
    clearRows();
    return;
  }

  const people = entries
    .slice(0, look.rankCount)
    .map((entry): RankingEntry | undefined => (isRecord(entry) ? entry : undefined));
  const { rankTitle, ...rowLook } = look;
  const faces = people.map((entry) => [entry?.viewerId, entry?.nickname, entry?.avatarUrl, totalOf(entry)]);
  const drawn = JSON.stringify([rowLook, faces]);
  if (drawn === signature) return;
  signature = drawn;

  const cards = (look.rankLayout === 'podium' ? [2, 1, 3] : [])
    .filter((rank) => rank <= look.rankCount)
    .map((rank) => makePodiumCard(rank, people[rank - 1]));
  const rows: Place[] = [];
  for (let rank = cards.length + 1; rank <= look.rankCount; rank++) {
    rows.push(makeRow(rank, people[rank - 1], totalOf(people[0])));
  }

  const before = snapshotItems(places);
  places = [...cards, ...rows];
  const podium = cards.length > 0 ? [make('podium', ...cards.map((card) => card.element))] : [];
  element('list')?.replaceChildren(...podium, ...rows.map((row) => row.element));
  animateFrom(before, places);
}

export function clearRows(): void {
  element('list')?.replaceChildren();
  signature = '';
  places = [];
}
