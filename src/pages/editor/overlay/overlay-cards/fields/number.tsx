import { numberOr } from '../../../../../rules/values.ts';
import { SliderRow } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

export function NumberSetting({ card, field, value }: FieldProps) {
  const { k, type, def, min = 0, max = 100, slideMax, unit } = field;
  const began = numberOr(def, min);
  return (
    <SliderRow
      label={labelOf(field)}
      value={numberOr(value, began)}
      empty={{ value: began }}
      min={min}
      max={max}
      slideMax={slideMax}
      step={type === 'float' ? 0.1 : 1}
      unit={unit}
      onChange={(number) => card.change(k, number)}
    />
  );
}
