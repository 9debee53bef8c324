import { textOf } from '../../../../../rules/text.ts';
import { asList, isRecord } from '../../../../../rules/values.ts';
import { PickField, Picture, Select, Switch, TickBox, TriggerIcon } from '../../../ui/index.ts';
import { ThemeField } from '../../looks/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

/** The choices of a setting: a value and its name, or one for both. */
const choicesOf = (values: readonly unknown[] = []) =>
  values.map((choice) => {
    const [value, name] = Array.isArray(choice) ? choice : [choice, choice];
    return { value: textOf(value), label: textOf(name) };
  });

export function ChoiceSetting({ card, field, value }: FieldProps) {
  const { k, ticons, pics } = field;
  const options = choicesOf(field.values);
  const shared = {
    label: labelOf(field),
    value: textOf(value ?? ''),
    onChange: (chosen: string) => card.change(k, chosen),
  };
  if (k === 'colorTheme') return <ThemeField {...shared} offered={options} />;
  if (!ticons && !pics) return <Select {...shared} options={options} />;
  return (
    <PickField
      {...shared}
      options={options.map((option) => ({
        ...option,
        picture: (
          <>
            {pics && option.value && option.value !== 'none' && (
              <Picture
                look="card-choice-picture"
                address={pics.replace('{v}', () => encodeURIComponent(option.value))}
              />
            )}
            {isRecord(ticons) && <Triggers kinds={ticons[option.value]} />}
          </>
        ),
      }))}
    />
  );
}

function Triggers({ kinds }: { kinds: unknown }) {
  const names = typeof kinds === 'string' ? kinds.split(' ').filter(Boolean) : [];
  if (names.length === 0) return null;
  return (
    <span class="card-choice-triggers">
      {names.map((kind) => (
        <TriggerIcon key={kind} kind={kind} />
      ))}
    </span>
  );
}

/** Several of a list, at least one. */
export function ChecksSetting({ card, field, value }: FieldProps) {
  const options = choicesOf(field.values);
  const ticked = asList(Array.isArray(value) ? value : field.def).map(textOf);
  const isOn = (id: string) => ticked.includes(id);
  const keep = (kept: (id: string) => boolean) => {
    const ids = options.map((option) => option.value).filter(kept);
    if (ids.length > 0) card.change(field.k, ids);
  };
  const count = options.filter((option) => isOn(option.value)).length;
  const isAll = count === options.length;
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <span class="field-label">{labelOf(field)}</span>
      <div class="card-checks-all">
        <Switch
          on={isAll}
          label={isAll ? '全部ON' : '全部ONにする'}
          onChange={(on) => keep((id) => on || id === options[0]?.value)}
        />
        <span class="field-note">{`（${count} / ${options.length} ON）`}</span>
      </div>
      <div class="card-checks">
        {options.map((option) => (
          <TickBox
            key={option.value}
            on={isOn(option.value)}
            label={option.label}
            onChange={(on) => keep((id) => (id === option.value ? on : isOn(id)))}
          />
        ))}
      </div>
    </fieldset>
  );
}
