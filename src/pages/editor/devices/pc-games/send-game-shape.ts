import type { SendGame, SendGameParam, SendGamePick } from '../../../../rules/editor/games.ts';
import { each, listOf, maybe, number, recordOf, tableOf, text, yesOrNo } from '../../../../rules/shape.ts';

export const SEND_GAME_PARAM = recordOf<SendGameParam>({
  ...each(text, 'k', 'label'),
  ...each(maybe(text), 'type', 'unit'),
  ...each(maybe(number), 'min', 'max', 'step', 'def'),
});
const PICK = recordOf<SendGamePick>({
  ...each(text, 'id', 'label'),
  ...each(maybe(text), 'icon', 'group'),
  time: maybe(number),
  params: maybe(listOf(SEND_GAME_PARAM)),
});
type Icon = NonNullable<SendGame['icons']>[number];

/** A game that steps can send to, as it is drawn. */
export const SEND_GAME = recordOf<SendGame>({
  ...each(text, 'id', 'name'),
  ...each(maybe(text), 'kind', 'downloadUrl', 'tagline', 'art', 'cover', 'pickLabel'),
  ...each(maybe(yesOrNo), 'mod', 'store', 'web', 'ownerOnly', 'overlaysOptional'),
  ...each(maybe(number), 'iconMore', 'amountMax', 'timeMax'),
  icons: maybe(listOf(recordOf<Icon>(each(text, 'url', 'label')))),
  picks: maybe(listOf(PICK)),
  renamed: maybe(tableOf(text)),
});
