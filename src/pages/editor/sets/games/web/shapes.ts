/** What a browser game says about itself, as it is drawn. */
import type {
  EffectGroup,
  GameDeclaration,
  GameEffect,
  GameField,
  GameRule,
} from '../../../../../rules/editor/browser-games.ts';
import {
  anything,
  each,
  fields,
  idOf,
  listOf,
  maybe,
  number,
  recordOf,
  text,
  yesOrNo,
} from '../../../../../rules/shape.ts';
import { SEND_GAME_PARAM } from '../../../devices/pc-games/index.ts';

const FIELD = recordOf<GameField>({
  ...each(maybe(text), 'k', 'type', 'label', 'note', 'unit', 'group'),
  ...each(maybe(number), 'min', 'max'),
  def: anything,
  options: maybe(listOf(recordOf<NonNullable<GameField['options']>[number]>({ v: anything, label: text }))),
  row: maybe(listOf(recordOf<NonNullable<GameField['row']>[number]>(each(maybe(text), 'type', 'fill')))),
  toggles: maybe(listOf(recordOf<NonNullable<GameField['toggles']>[number]>(each(text, 'k', 'label')))),
});
const EFFECT = recordOf<GameEffect>({
  ...each(text, 'k', 'label'),
  ...each(maybe(text), 'kind', 'emoji', 'icon', 'img', 'short', 'desc'),
  ...each(maybe(number), 'tier', 'imgFrames'),
  params: maybe(listOf(SEND_GAME_PARAM)),
});

export const DECLARATION = recordOf<GameDeclaration>({
  ...each(maybe(text), 'name', 'preview'),
  settings: maybe(listOf(FIELD)),
  effects: maybe(listOf(EFFECT)),
  groups: maybe(listOf(recordOf<EffectGroup>({ k: text, ...each(maybe(text), 'label', 'mark') }))),
  ...each(maybe(listOf(text)), 'tierLabels', 'triggers'),
  giftList: maybe(yesOrNo),
  giftListDef: maybe(fields),
  screen: maybe(recordOf<NonNullable<GameDeclaration['screen']>>(each(maybe(number), 'w', 'h'))),
});

export const GAME_RULE = recordOf<GameRule>({
  trigger: maybe(
    recordOf<NonNullable<GameRule['trigger']>>({
      ...each(maybe(text), 'type', 'giftName', 'giftImage'),
      ...each(maybe(number), 'min', 'max', 'every'),
      giftIds: maybe(listOf(idOf)),
    }),
  ),
  ...each(maybe(text), 'effect', 'label', 'image'),
});
