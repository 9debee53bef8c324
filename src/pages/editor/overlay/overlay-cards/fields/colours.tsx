import { textOf } from '../../../../../rules/text.ts';
import { asList, colorOr, isRecord } from '../../../../../rules/values.ts';
import { Button, ColourField, IconButton, TextField } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

const WHITE = '#ffffff';

export function ColourSetting({ card, field, value }: FieldProps) {
  return (
    <ColourField
      label={labelOf(field)}
      value={colorOr(value, colorOr(field.def, WHITE))}
      onChange={(colour) => card.change(field.k, colour)}
    />
  );
}

/** Two colours, stored with the right end first. */
type Gradient = readonly [right: string, left: string];

export function gradientOf(value: unknown): Gradient | null {
  const [right, left, more] = textOf(value ?? '')
    .split(',')
    .map((colour) => colorOr(colour.trim(), ''));
  return right && left && more === undefined ? [right, left] : null;
}

export function GradientSetting({ card, field, value }: FieldProps) {
  const began = gradientOf(field.def) ?? [WHITE, WHITE];
  const [right, left] = gradientOf(value) ?? began;
  const change = (colours: Gradient) => card.change(field.k, colours.join());
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <span class="field-label">{labelOf(field)}</span>
      <div class="card-colours">
        <ColourField bare label="左の色" value={left} onChange={(colour) => change([right, colour])} />
        <ColourField bare label="右の色" value={right} onChange={(colour) => change([colour, left])} />
        {field.presets?.map((preset) => {
          const [end, start] = gradientOf(preset) ?? began;
          return (
            <button
              key={preset}
              type="button"
              class="card-gradient"
              title="この色にする"
              aria-label={`この色にする ${preset}`}
              style={{ background: `linear-gradient(to right, ${start}, ${end})` }}
              onClick={() => change([end, start])}
            />
          );
        })}
      </div>
    </fieldset>
  );
}

interface WordColour {
  word: string;
  color: string;
}

const MOST_WORDS = 30;
const MOST_LETTERS = 20;

/** The rows to show of a stored list: a broken one gives way to what the overlay begins with. */
export function wordColours(value: unknown, def: unknown): readonly WordColour[] {
  const rowsOf = (list: unknown) => asList(list).filter(isRecord);
  const good = (list: unknown) =>
    rowsOf(list).flatMap(({ word, color }): WordColour[] => {
      const colour = colorOr(color, null);
      return typeof word === 'string' && word.length <= MOST_LETTERS && colour ? [{ word, color: colour }] : [];
    });
  const stored = good(value);
  const isBroken = asList(value).length > 0 && stored.length === 0;
  return (Array.isArray(value) && !isBroken ? stored : good(def)).slice(0, MOST_WORDS);
}

export function WordColoursSetting({ card, field, value }: FieldProps) {
  const rows = wordColours(value, field.def);
  const keep = (changed: readonly WordColour[]) => card.change(field.k, changed);
  const change = (index: number, fields: Partial<WordColour>) =>
    keep(rows.map((row, place) => (place === index ? { ...row, ...fields } : row)));
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <span class="field-label">{labelOf(field)}</span>
      <p class="field-note">この言葉が入ったコメントを、この色で流します（上の行が先）</p>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two rows may have the same word.
        <div key={index} class="card-word">
          <TextField
            bare
            dense
            label="言葉"
            placeholder="例：草"
            value={row.word}
            maxLength={MOST_LETTERS}
            onChange={(word) => change(index, { word })}
          />
          <ColourField bare label="色" value={row.color} onChange={(color) => change(index, { color })} />
          <IconButton
            danger
            icon="close"
            label="削除"
            onPress={() => keep(rows.filter((_, place) => place !== index))}
          />
        </div>
      ))}
      <Button
        dense
        icon="plus"
        disabled={rows.length >= MOST_WORDS}
        onPress={() => keep([...rows, { word: '', color: WHITE }])}
      >
        言葉を追加
      </Button>
    </fieldset>
  );
}
