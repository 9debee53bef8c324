import type { GameCard } from '../cards.ts';

const MINECRAFT = /マイクラ|マインクラフト|minecraft/i;

/** The page of the member site's guide that tells how the game is played, if there is one. */
export function guidePageOf({ name, game }: Pick<GameCard, 'name' | 'game'>): string | null {
  const names = `${name} ${game}`;
  if (names.includes('Quillhop')) return 'quillhop';
  if (names.includes('Drummick')) return 'counter';
  if (/quakefold/i.test(names)) return 'quakefold';
  if (!MINECRAFT.test(names)) return null;
  return names.includes('サバイバル') ? 'survival' : 'minecraft-start';
}
