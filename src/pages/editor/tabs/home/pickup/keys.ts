import { ovShelfOf } from '../../../../../rules/overlay/catalogue/shelves.ts';
import type { Way } from './pickup.ts';

/** How pages beside the editor write where a press leads: "ov:play:kit-gacha", "site:/guide/", "live:", or a game's key. */

export function keyOf(way: Way): string {
  switch (way.to) {
    case 'overlay':
      return `ov:${ovShelfOf(way.id)?.id}:${way.id}`;
    case 'page':
      return `site:${way.path}`;
    case 'live monitor':
      return 'live:';
    case 'game':
      return way.key;
  }
}

export function wayOf(key: string): Way {
  const [, kind, rest = ''] = /^(ov:[^:]*:|site:|live:)(.*)$/.exec(key) ?? [];
  if (kind === 'live:') return { to: 'live monitor' };
  if (kind === 'site:') return { to: 'page', path: rest };
  return kind ? { to: 'overlay', id: rest } : { to: 'game', key };
}
