import { boot } from '../boot.ts';

/** The games that have a square picture at the member site. */
const TILES = ['minecraft', 'roblox', 'quakefold', 'quillhop', 'corvimesh', 'counter', 'talvessa', 'selvedge'];

export function gameTileIcon(id: string): string | null {
  return TILES.includes(id) ? gameArt(`tile/${id}`) : null;
}

export function gameArt(name: string): string {
  return `${boot.STUDIO_SITE_ORIGIN}/send-games-art/${name}.webp`;
}
