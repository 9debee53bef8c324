import { SPEC } from '../../../../../rules/overlay/overlay-settings.ts';
import { THEME_IDS } from '../../../../../rules/overlay/themes.ts';
import { ColourField, Icon, NumberField, Segments, Select, SliderRow, TextField, TickBox } from '../../../ui/index.ts';
import type { FormColumn, RowGroup, SettingRow } from './rows.ts';
import { ThemeField } from './theme-field.tsx';

const specs = new Map(SPEC.map((spec) => [spec.key, spec]));
/** Nobody finds one number among more with a slider. */
const MOST_ON_SLIDER = 1000;

interface FieldsProps<Settings> {
  column: FormColumn<Settings>;
  settings: Settings;
  /** With each movement. */
  onChange(fields: Partial<Settings>): unknown;
}

/** The rows that do something in the chosen look. */
export function SettingFields<Settings extends object>({ column, settings, onChange }: FieldsProps<Settings>) {
  const rows = column.rows.filter(({ isShown }) => isShown?.(settings) ?? true);
  if (rows.length === 0) return null;
  return (
    <div class="setting-fields">
      {column.title && (
        <h4>
          {column.icon && <Icon name={column.icon} />}
          {column.title}
        </h4>
      )}
      {rows.map((row) =>
        'parts' in row ? (
          <Group key={row.label} row={row} settings={settings} onChange={onChange} />
        ) : (
          <SettingField key={row.key} row={row} settings={settings} onChange={onChange} />
        ),
      )}
    </div>
  );
}

interface GroupProps<Settings> extends Pick<FieldsProps<Settings>, 'settings' | 'onChange'> {
  row: RowGroup<Settings>;
}

function Group<Settings extends object>({ row: { label, parts, sign }, settings, onChange }: GroupProps<Settings>) {
  return (
    <fieldset class="field" aria-label={label}>
      <span class="field-label">{label}</span>
      <div class="setting-group">
        {parts.map((part) => (
          <div key={part.key} data-sign={sign}>
            <SettingField isPart row={part} settings={settings} onChange={onChange} />
          </div>
        ))}
      </div>
    </fieldset>
  );
}

interface FieldProps<Settings> extends Pick<FieldsProps<Settings>, 'settings' | 'onChange'> {
  row: SettingRow<Settings>;
  isPart?: boolean;
}

function SettingField<Settings extends object>({ row, isPart = false, settings, onChange }: FieldProps<Settings>) {
  const { key, label, bare = false, unit = '', step = 1, times = 1, choices = {}, colour } = row;
  const spec = specs.get(key);
  const disabled = row.isGrey?.(settings) ?? false;
  // An older member site may not know it yet.
  const shown = (name: string) => (settings as Record<string, unknown>)[name] ?? specs.get(name)?.def;
  const change = (value: unknown, name: string = key) => onChange({ [name]: value } as Partial<Settings>);

  switch (spec?.type) {
    case 'bool': {
      const isOn = Boolean(shown(key));
      return (
        <div class="setting-tick">
          <TickBox on={isOn} label={label} disabled={disabled} onChange={change} />
          {colour && (
            <ColourField bare label={label} value={String(shown(colour))} onChange={(value) => change(value, colour)} />
          )}
        </div>
      );
    }
    case 'int':
    case 'float': {
      const Field = isPart || spec.max - spec.min > MOST_ON_SLIDER ? NumberField : SliderRow;
      return (
        <>
          {isPart && !bare && <span>{label}</span>}
          <Field
            bare={isPart}
            label={label}
            // 0.35 for a stored 0.349.
            value={Number((Number(shown(key)) * times).toFixed(2))}
            min={spec.min * times}
            max={spec.max * times}
            step={step}
            unit={unit}
            disabled={disabled}
            onChange={(value) => change(value / times)}
          />
        </>
      );
    }
    case 'color':
      return <ColourField label={label} value={String(shown(key))} onChange={change} />;
    case 'enum': {
      const value = String(shown(key));
      if (spec.values === THEME_IDS) return <ThemeField label={label} value={value} onChange={change} />;
      const options = Object.entries(choices).map(([name, text]) => ({ value: name, label: text }));
      const field = { label, value, options, disabled, onChange: change };
      if (!row.isOpen) return <Select {...field} bare={bare} />;
      return <Segments labelled {...field} />;
    }
    case 'nstr':
      return (
        <TextField
          label={label}
          value={String(shown(key) ?? '')}
          placeholder={row.placeholder}
          maxLength={40}
          onChange={change}
        />
      );
    // Lists have parts of their own.
    case 'idlist':
    case undefined:
      return null;
  }
}
