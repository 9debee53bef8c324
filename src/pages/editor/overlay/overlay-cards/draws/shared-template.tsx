import type { ComponentChildren } from 'preact';
import { StreamAddress } from '../../../frame/stream-address.tsx';
import { Button, Icon, TextField } from '../../../ui/index.ts';
import type { OverlayCard } from '../card/card.ts';
import { changeTemplate, drawOf } from './card-draw.ts';
import { colourAt, gradeFor, shownPercent, weightOf, weightSum } from './chances.ts';
import { DrawRow } from './draw-row.tsx';
import { DRAW_KINDS, type DrawItem, withItem, withoutItem } from './templates.ts';
import { Chance, ChanceBar } from './weighted-list.tsx';
import { WheelPicture } from './wheel-picture.tsx';

interface SharedTemplateProps {
  card: OverlayCard;
  index: number;
  /** Below its name. */
  actions: ComponentChildren;
  /** What else there is to an item, in its row. */
  besideItem(place: number): ComponentChildren;
  onRemove(place: number): unknown;
}

const WORDS = {
  wheel: {
    items: '項目（2〜12個）と、止まったら動かす物',
    add: '項目を追加',
    notes: [],
    off: 'このルーレットはカードで「無効」です（ギフトなどでは回りません）。',
  },
  gacha: {
    items: '景品（2〜10個）と、出たら動かす物',
    add: '景品を足す',
    notes: ['出やすさ（−/＋）は、カードで変えられます。'],
    off: 'このガチャはカードで「無効」です（ギフトなどでは引けません）。',
  },
};

/** One of a card's three lists, where something hangs on what is drawn. Names and items are the card's own. */
export function SharedTemplate({ card, index, actions, besideItem, onRemove }: SharedTemplateProps) {
  const draw = drawOf(card);
  const items = draw?.templates.sets[index];
  if (!draw || !items) return null;
  const { type, templates } = draw;
  const words = WORDS[type];
  const { mostName, least, most, newItem } = DRAW_KINDS[type];
  const sum = weightSum(items);
  /** What was changed elsewhere since counts. */
  const change = (changed: (now: readonly DrawItem[]) => readonly DrawItem[]) =>
    changeTemplate(card, index, ({ templates: now }) => ({ items: changed(now.sets[index] ?? []) }));
  return (
    <div class="draw">
      <div class="draw-shared">
        {type === 'wheel' ? (
          <WheelPicture items={items} />
        ) : (
          <div class="draw-machine">
            <Icon name="egg" />
            <ChanceBar items={items} colourOf={(_item, place) => colourAt(place)} />
          </div>
        )}
        <div class="draw-list">
          <TextField
            dense
            label="名前"
            maxLength={mostName}
            value={templates.names[index] ?? ''}
            onChange={(name) => changeTemplate(card, index, { name })}
          />
          {[...words.notes, ...(templates.trig[index]?.on ? [] : [words.off])].map((note) => (
            <p key={note} class="field-note">
              {note}
            </p>
          ))}
          <StreamAddress query={`?view=${card.kind.id}`} />
          {actions}
        </div>
      </div>
      <div class="draw-list">
        <h4>{words.items}</h4>
        {items.map((item, place) => (
          <DrawRow
            // biome-ignore lint/suspicious/noArrayIndexKey: an item has nothing else, and keeps its place.
            key={place}
            hasColour={type === 'wheel'}
            colour={colourAt(place)}
            item={item}
            isNeeded={items.length <= least}
            onChange={(fields) => change((now) => withItem(now, place, fields))}
            onRemove={() => {
              change((now) => withoutItem(now, place));
              onRemove(place);
            }}
          >
            {type === 'gacha' && <Chance percent={shownPercent(weightOf(item), sum)} gradeOf={gradeFor} />}
            {besideItem(place)}
          </DrawRow>
        ))}
        <Button
          dense
          icon="plus"
          disabled={items.length >= most}
          onPress={() => change((now) => [...now, newItem(now.length)])}
        >
          {words.add}
        </Button>
      </div>
    </div>
  );
}
