import { rouletteItemKey } from '../../../rules/matching/trigger-match.ts';
import type { OverlayAction, RouletteBoard } from '../../../rules/overlay/overlay-payload.ts';
import { asList, isRecord, numberOr } from '../../../rules/values.ts';

/** A row of the list: a rule, or an item of a roulette that stands between them like one. */
export type ListRow = Partial<OverlayAction> & { rouletteItem?: true };

/**
 * The items of one roulette, or of all that are displayed this way, as rows that the roulette's light finds by their
 * keys. Each roulette counts as a flag of its own.
 */
export function rouletteItemActions(
  list: readonly RouletteBoard[] | null | undefined,
  onlyId: RouletteBoard['id'] | null,
  display?: RouletteBoard['display'],
): ListRow[] {
  const boards = asList(list) as readonly RouletteBoard[];
  return boards
    .filter((board) => isRecord(board) && Array.isArray(board.items))
    .filter((board) => (onlyId === null ? board.display === display : String(board.id) === String(onlyId)))
    .flatMap(({ id, name, color, items }) =>
      items.flatMap((item, index) => {
        if (!item?.name) return [];
        return {
          giftName: rouletteItemKey(id, index),
          name: item.name,
          giftImg: item.image || null,
          triggerType: 'gift',
          rouletteItem: true as const,
          // Flags of rules have ids above 0.
          flagId: -Math.abs(numberOr(id, 0)),
          flagName: name || '',
          flagColor: color || null,
        };
      }),
    );
}
