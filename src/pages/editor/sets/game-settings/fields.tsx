import type { GameDeclaration, GameField, GameValues } from '../../../../rules/editor/browser-games.ts';
import { textOf } from '../../../../rules/text.ts';
import { asList, colorOr, numberOr } from '../../../../rules/values.ts';
import { Button, ColourField, NumberField, Select, SliderRow, TextField, TickBox } from '../../ui/index.ts';
import { KeyField } from './key-field.tsx';
import { effectChoices } from './values.ts';

interface FieldsProps {
  declaration: GameDeclaration;
  values: GameValues;
  onChange(values: GameValues): unknown;
}

/** Everything that a game lets the streamer set, as the game itself describes it. */
export function GameFields({ declaration, values, onChange }: FieldsProps) {
  // What its gifts do is edited with the set's other rules.
  const fields = (declaration.settings ?? []).filter(({ k, type }) => k && type !== 'rules');
  // First those that belong to none.
  const groups = new Set(['', ...fields.map(({ group = '' }) => group)]);
  return (
    <>
      {[...groups].map((title) => (
        <section key={title} class="game-fields">
          {title && <h4>{title}</h4>}
          <NotedFields
            fields={fields.filter(({ group = '' }) => group === title)}
            declaration={declaration}
            values={values}
            onChange={onChange}
          />
        </section>
      ))}
    </>
  );
}

/** Some of them, with what the game says about each. */
export function NotedFields({ fields, declaration, values, onChange }: FieldsProps & { fields: readonly GameField[] }) {
  return fields.map((field) => {
    const { k = '', def, note } = field;
    return (
      <div key={k} class="game-field">
        <Field
          declaration={declaration}
          field={field}
          value={values[k] ?? def}
          onChange={(value) => onChange({ [k]: value })}
        />
        {note && <p class="field-note">{note}</p>}
      </div>
    );
  });
}

interface FieldProps extends Pick<FieldsProps, 'declaration'> {
  field: GameField;
  value: unknown;
  onChange(value: unknown): unknown;
}

const MOST_LETTERS = 40;

/** One setting of a game, drawn by its type. */
export function Field({ declaration, field, value, onChange }: FieldProps) {
  const { k = '', type, label = k, def, min = 0, max, unit, options = [] } = field;
  switch (type) {
    case 'toggle':
      return <TickBox on={value === true || value === 'true'} label={label} onChange={onChange} />;
    case 'select': {
      const choices = options.map((option) => ({ value: textOf(option.v ?? ''), label: option.label }));
      return <Select label={label} value={textOf(value ?? '')} options={choices} onChange={onChange} />;
    }
    case 'number':
      return <NumberField label={label} value={numberOr(value, min)} min={min} max={max ?? 999} onChange={onChange} />;
    case 'range':
      return (
        <SliderRow
          label={label}
          value={numberOr(value, min)}
          min={min}
          max={max || 100}
          unit={unit}
          onChange={onChange}
        />
      );
    case 'text': {
      const most = max && max > 0 ? max : MOST_LETTERS;
      return <TextField label={label} value={textOf(value ?? '')} maxLength={most} onChange={onChange} />;
    }
    case 'keys':
      return (
        <fieldset class="field" aria-label={label}>
          <span class="field-label">{label}</span>
          <KeyField {...field} value={asList(value).map(textOf)} onChange={onChange} />
        </fieldset>
      );
    case 'color': {
      const first = colorOr(def, null);
      return (
        <div class="game-colour">
          <ColourField label={label} value={colorOr(value, first ?? '#ffffff')} onChange={onChange} />
          {first && (
            <Button dense kind="quiet" onPress={() => onChange(first)}>
              既定に戻す
            </Button>
          )}
        </div>
      );
    }
    case 'effect':
      return <Select label={label} value={value} options={effectChoices(declaration)} onChange={onChange} />;
    default:
      return (
        <div class="field">
          <span class="field-label">{label}</span>
          <p class="field-note">この項目はまだこの画面で編集できません。</p>
        </div>
      );
  }
}
