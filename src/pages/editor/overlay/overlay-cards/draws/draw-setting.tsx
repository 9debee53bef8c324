import { useState } from 'preact/hooks';
import { textOf } from '../../../../../rules/text.ts';
import { Button, Icon, type IconName, Switch, TextField } from '../../../ui/index.ts';
import { ThemeField } from '../../looks/index.ts';
import type { FieldProps } from '../fields/field-view.ts';
import { changeTemplate, drawOf, openTemplate } from './card-draw.ts';
import { colourAt, gradeFor } from './chances.ts';
import { DrawRow } from './draw-row.tsx';
import { useGiftPictures } from './gift-names.tsx';
import { TemplateTabs } from './template-tabs.tsx';
import {
  DRAW_KINDS,
  type DrawItem,
  type DrawType,
  defaultName,
  type TemplateChange,
  takenGift,
  withItem,
  withoutItem,
} from './templates.ts';
import { TriggerBox } from './trigger-box.tsx';
import { type ListWords, WeightedList } from './weighted-list.tsx';

const WORDS = {
  wheel: {
    icon: 'wheel',
    title: '1つで3種類のルーレットを設定して回せます',
    use: 'このルーレットを使う',
    on: 'きっかけが来たら回ります',
    name: '名前',
  },
  gacha: {
    icon: 'slot',
    title: '1つで3種類のガチャを設定できます',
    use: 'このガチャを使う',
    on: 'きっかけが来たら引けます',
    name: '名前（機械の上に出ます）',
  },
} satisfies Record<DrawType, { icon: IconName } & Record<string, string>>;

/** The three lists of a wheel or a gacha, one of them open. */
export function DrawSetting({ card }: FieldProps) {
  const [warning, setWarning] = useState('');
  const draw = drawOf(card);
  useGiftPictures(draw?.templates.trig.flatMap(({ gifts }) => gifts) ?? []);
  if (!draw) return null;
  const { type, field, templates } = draw;
  const { active } = templates;
  const trigger = templates.trig[active];
  const items = templates.sets[active];
  if (!trigger || !items) return null;

  const words = WORDS[type];
  const change = (fields: TemplateChange) => {
    setWarning('');
    changeTemplate(card, active, fields);
  };
  const addGift = (name: string) => {
    const taken = takenGift(templates, active, name);
    if (taken) setWarning(taken);
    else change({ trigger: { gifts: [...trigger.gifts, name] } });
  };
  return (
    <section class="draw">
      <h3>
        <Icon name={words.icon} />
        {words.title}
      </h3>
      <TemplateTabs
        withTriggers
        templates={templates}
        chosen={active}
        onChoose={(index) => {
          setWarning('');
          openTemplate(card, index);
        }}
      />
      <div class="draw-use">
        <strong>{trigger.on ? '有効' : '無効'}</strong>
        <span class="field-note">{trigger.on ? words.on : 'きっかけが来ても回りません'}</span>
        <Switch bare on={trigger.on} label={words.use} onChange={(on) => change({ trigger: { on } })} />
      </div>
      {type === 'wheel' && (
        <ThemeField
          label="テーマ"
          value={textOf(templates.themes?.[active] || card.values.value.colorTheme || 'standard')}
          onChange={(theme) => change({ theme })}
        />
      )}
      {/* Another list has other rows: none of them takes over a caret, or what was tried out. */}
      <div key={active} class={`draw-body ${trigger.on ? '' : 'draw-off'}`}>
        <TextField
          label={words.name}
          placeholder={defaultName(type, field, active)}
          maxLength={DRAW_KINDS[type].mostName}
          value={templates.names[active] ?? ''}
          onChange={(name) => change({ name })}
        />
        <TriggerBox
          type={type}
          trigger={trigger}
          warning={warning}
          onChange={(fields) => change({ trigger: fields })}
          onAddGift={addGift}
        />
        {type === 'wheel' ? (
          <WheelItems items={items} onChange={(changed) => change({ items: changed })} />
        ) : (
          <WeightedList items={items} words={GACHA_WORDS} onChange={(changed) => change({ items: changed })} />
        )}
      </div>
    </section>
  );
}

const GACHA_WORDS: ListWords = {
  unit: '景品',
  min: DRAW_KINDS.gacha.least,
  max: DRAW_KINDS.gacha.most,
  ph: '景品の名前',
  add: '新しい景品',
  colourOf: (_item, index) => colourAt(index),
  gradeOf: gradeFor,
};

interface WheelItemsProps {
  items: readonly DrawItem[];
  onChange(items: readonly DrawItem[]): unknown;
}

function WheelItems({ items, onChange }: WheelItemsProps) {
  const [newPlace, setNewPlace] = useState(-1);
  const { least, most, newItem } = DRAW_KINDS.wheel;
  return (
    <div class="draw-list">
      <h4>{`項目（${least}〜${most}個）`}</h4>
      {items.map((item, index) => (
        <DrawRow
          // biome-ignore lint/suspicious/noArrayIndexKey: an item has nothing else, and keeps its place.
          key={index}
          hasColour
          item={item}
          startsFocused={index === newPlace}
          isNeeded={items.length <= least}
          onChange={(fields) => onChange(withItem(items, index, fields))}
          onRemove={() => onChange(withoutItem(items, index))}
        />
      ))}
      <Button
        dense
        icon="plus"
        disabled={items.length >= most}
        onPress={() => {
          setNewPlace(items.length);
          onChange([...items, newItem(items.length)]);
        }}
      >
        項目を追加
      </Button>
    </div>
  );
}
