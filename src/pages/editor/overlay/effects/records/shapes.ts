/** The member site's effects as they are drawn. Triggers and items that only a newer version knows stay. */
import type { EffectOptions } from '../../../../../rules/matching/effects.ts';
import type { Trigger } from '../../../../../rules/records.ts';
import {
  each,
  fields,
  listOf,
  maybe,
  nameOf,
  number,
  recordOf,
  type Shape,
  text,
  yesOrNo,
} from '../../../../../rules/shape.ts';
import type { Frame, StoredEffect, StoredItem } from './effect.ts';

const choice = text as Shape<never>;

const FRAME = recordOf<Frame>({ ...each(number, 'x', 'y'), ...each({ ...number, none: 100 }, 'w', 'h') });

export const ITEM = recordOf<StoredItem>({
  kind: text,
  ...each(maybe(listOf(text)), 'urls', 'names'),
  ...each(maybe(text), 'url', 'name', 'caption', 'introUrl', 'outroUrl', 'card'),
  ...each(maybe(number), 'volume', 'seconds'),
  ...each(maybe(yesOrNo), 'scare', 'locked'),
  ...each(maybe(choice), 'bg', 'layer'),
  rect: maybe(FRAME),
});

export const TRIGGER: Shape<Trigger> = {
  ...recordOf<Trigger>({ type: text, data: fields }),
  none: { type: 'gift', data: {} },
};

export const EFFECT = recordOf<StoredEffect>({
  id: number,
  name: nameOf,
  enabled: yesOrNo,
  trigger: TRIGGER,
  items: listOf(ITEM),
  options: recordOf<Partial<EffectOptions>>({
    ...each(maybe(choice), 'burst', 'busy', 'cooldownScope'),
    ...each(maybe(number), 'cooldownSec', 'maxQueue'),
  }),
});
