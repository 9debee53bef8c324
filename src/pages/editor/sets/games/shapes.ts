import type { GameCategory, SetTemplate } from '../../../../rules/editor/games.ts';
import { each, listOf, maybe, number, recordOf, text, yesOrNo } from '../../../../rules/shape.ts';

/** How the member site's games and ready-made sets are read, from whichever route. */

export const CATEGORIES = listOf(
  recordOf<GameCategory>({
    id: number,
    parent_id: maybe(number),
    name: text,
    ...each(maybe(text), 'poster_url', 'icon_url', 'catch_text', 'needs_text', 'group'),
  }),
);
export const TEMPLATES = listOf(
  recordOf<SetTemplate>({
    id: number,
    name: text,
    category: maybe(recordOf<{ id: number }>({ id: number })),
    ...each(maybe(text), 'description', 'thumbnail_url', 'poster_url', 'youtube_url', 'created_at'),
    ...each(maybe(yesOrNo), 'has_world', 'has_plugins', 'preview'),
  }),
);
