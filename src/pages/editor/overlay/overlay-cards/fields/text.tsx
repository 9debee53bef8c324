import { textOf } from '../../../../../rules/text.ts';
import { TextField } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

const MOST_LETTERS = 40;
const LINES = 4;
const PARTS = 2;
const MOST_IN_PART = 8;

export function TextSetting(props: FieldProps) {
  const { card, field, value } = props;
  if (field.parts !== undefined) return <Parts {...props} />;
  return (
    <TextField
      label={labelOf(field)}
      value={textOf(value ?? '')}
      multiline={field.rows !== undefined}
      lines={Number(field.rows) || LINES}
      maxLength={field.max ?? MOST_LETTERS}
      onChange={(text) => card.change(field.k, text)}
    />
  );
}

/** Short texts side by side, stored as one with tabs between them. */
function Parts({ card, field, value }: FieldProps) {
  const { k, parts = PARTS, partMax = MOST_IN_PART } = field;
  const texts = partsOf(textOf(value ?? ''), parts);
  const change = (index: number, text: string) => {
    const changed = texts.map((one, place) => (place === index ? text.replaceAll('\t', ' ').trim() : one));
    card.change(k, changed.some(Boolean) ? changed.join('\t') : '');
  };
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <span class="field-label">{labelOf(field)}</span>
      <div class="card-parts">
        {texts.map((text, index) => (
          <TextField
            // biome-ignore lint/suspicious/noArrayIndexKey: each stays in its place.
            key={index}
            bare
            label={`${index + 1}`}
            value={text}
            maxLength={partMax}
            onChange={(typed) => change(index, typed)}
          />
        ))}
      </div>
    </fieldset>
  );
}

/** Before there were tabs, they were written with spaces. */
export function partsOf(text: string, count: number): string[] {
  const found = text.split(text.includes('\t') ? '\t' : /\s+/).map((part) => part.trim());
  return Array.from({ length: count }, (_, index) => found[index] ?? '');
}
