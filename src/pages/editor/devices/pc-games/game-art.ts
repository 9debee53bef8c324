import { siteOrigin } from '../../boot.ts';

/** The games that have a square picture at the member site. */
const TILES = ['minecraft', 'roblox', 'quakefold', 'quillhop', 'corvimesh', 'counter', 'talvessa', 'selvedge'];

export function gameTileIcon(id: string): string | null {
  return TILES.includes(id) ? gameArt(`tile/${id}`) : null;
}

export function gameArt(name: string): string {
  return siteAddress(`/send-games-art/${name}.webp`);
}

/** A picture's address as the member site gives it. What the program passes on itself stays. */
export function siteAddress(address: string): string {
  return /^\/(?!api\/web\/|\/)/.test(address) ? siteOrigin() + address : address;
}
