import { signal } from '@preact/signals';
import type { WebSet } from '../../../../rules/editor/sets.ts';

/** What a set's card shows besides its rules. */

/** Of games whose sets bear a category's name alone. */
const GAMES = new Map([
  ['Quakefold', 'Quakefold'],
  ['Roblox Sandpour', 'Roblox'],
  ['Roblox Fendaro', 'Roblox'],
  ['Roblox Brackwell', 'Roblox'],
]);

export function gameLine(set: WebSet): string {
  const { gameName, categoryName, webGames = [] } = set;
  const known = gameName || GAMES.get(categoryName ?? '') || (webGames.length > 0 && picturesOf.value(set)?.name);
  return known || (categoryName ? `ゲーム：${categoryName}` : '');
}

export function templateLine({ templateName, categoryName }: WebSet): string {
  return templateName || (categoryName ? '' : 'カスタム');
}

/** Its name, and addresses. */
export interface GamePictures {
  name: string;
  cover: string | null;
  icon: string | null;
}

const picturesOf = signal<(set: WebSet) => GamePictures | undefined>(() => undefined);

/** For sets that bring no picture themselves: who knows the games says how the set's own looks. */
export function registerGamePictures(find: (set: WebSet) => GamePictures | undefined): void {
  picturesOf.value = find;
}

/** A wide picture. */
export function setThumbUrl(set: WebSet): string | null {
  return set.thumbUrl || picturesOf.value(set)?.cover || null;
}

/** A square one, for a set without a wide one. */
export function setIconUrl(set: WebSet): string | null {
  return set.categoryIconUrl || picturesOf.value(set)?.icon || null;
}
