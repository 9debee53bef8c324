import type { CardCondition, CardField, CardValues } from '../../../../../rules/overlay/card-definition.ts';
import { settingIn } from '../card/card.ts';
import { DrawSetting } from '../draws/draw-setting.tsx';
import { GiftsSetting } from '../draws/gift-names.tsx';
import { OmikujiSetting } from '../draws/omikuji.tsx';
import { ChecksSetting, ChoiceSetting } from './choice.tsx';
import { ColourSetting, GradientSetting, WordColoursSetting } from './colours.tsx';
import { Explanation } from './explanation.tsx';
import type { FieldView } from './field-view.ts';
import { NumberSetting } from './number.tsx';
import { GiftSetting, PictureSetting } from './pictures.tsx';
import { SwitchSetting } from './switches.tsx';
import { TextSetting } from './text.tsx';

/** Every kind of setting. What a newer site calls otherwise is a number. */
const VIEWS: ReadonlyMap<string | undefined, FieldView> = new Map([
  ['bool', SwitchSetting],
  ['text', TextSetting],
  ['enum', ChoiceSetting],
  ['checks', ChecksSetting],
  ['color', ColourSetting],
  ['gradient', GradientSetting],
  ['wordColors', WordColoursSetting],
  ['image', PictureSetting],
  ['gift', GiftSetting],
  ['gifts', GiftsSetting],
  ['wheel', DrawSetting],
  ['gacha', DrawSetting],
  ['omikuji', OmikujiSetting],
  ['info', Explanation],
]);

/** What a form shows of its settings, in their order. */
export function shownFields(fields: readonly CardField[], values: CardValues): readonly CardField[] {
  return fields.filter((field) => !field.inRow && isWanted(field, fields, values));
}

export function viewOf({ type }: CardField): FieldView {
  return VIEWS.get(type) ?? NumberSetting;
}

function isWanted({ showIf = [] }: CardField, fields: readonly CardField[], values: CardValues): boolean {
  return [showIf].flat().every(({ k, in: wanted }: CardCondition) => {
    if (!k) return true;
    const value = settingIn(values, fields, k);
    return Array.isArray(wanted) ? wanted.includes(value) : value === wanted;
  });
}
