import { useState } from 'preact/hooks';
import { cutText, textOf } from '../../../../../rules/text.ts';
import { Button, Icon, TextField } from '../../../ui/index.ts';
import { drawTimes, nextWeight, shownPercent, weightOf, weightSum } from './chances.ts';
import { DrawRow } from './draw-row.tsx';
import { type DrawItem, MOST_ITEM_TEXT, newText, withItem, withoutItem } from './templates.ts';

/** What a list to draw from is called, and may hold. */
export interface ListWords {
  /** Of one entry: "景品". */
  unit: string;
  min: number;
  max: number;
  /** Stands in the field for its name, and in a new entry. */
  ph: string;
  add: string;
  /** The same of a second text, where entries have one. */
  sub?: string;
  addSub?: string;
  colourOf(item: DrawItem, index: number): string;
  /** A mark for so many percent. */
  gradeOf?(percent: number): { t: string; c: string };
}

interface WeightedListProps {
  items: readonly DrawItem[];
  words: ListWords;
  onChange(items: readonly DrawItem[]): unknown;
}

const TRIES = 100;
const MOST_SHORT_TEXT = 8;
const NEW_WEIGHT = 5;

/** Nobody types a chance: each entry weighs more or less, and its percentage follows. */
export function WeightedList({ items, words, onChange }: WeightedListProps) {
  const { unit, min, max, ph, add, sub, addSub = '', colourOf } = words;
  const [newPlace, setNewPlace] = useState(-1);
  const [tried, setTried] = useState<readonly Tried[]>([]);
  const sum = weightSum(items);
  /** What was tried before says nothing of other chances. */
  const rearrange = (changed: readonly DrawItem[]) => {
    setTried([]);
    onChange(changed);
  };
  const tryOut = () => {
    const counts = drawTimes(TRIES, items, Math.random);
    setTried(
      items.map((item, index) => ({
        colour: colourOf(item, index),
        name: [item.t || `${unit}${index + 1}`, sub && item.p].filter(Boolean).join(' '),
        count: counts[index] ?? 0,
      })),
    );
  };
  return (
    <div class="draw-list">
      <h4>{`${unit}（${min}〜${max}個）`}</h4>
      <p class="field-note">
        右の数を ＋ すると出やすく、− すると出にくくなります。
        <br />
        {'% は自動で出ます。'}
      </p>
      <ChanceBar items={items} colourOf={colourOf} />
      {items.map((item, index) => (
        <DrawRow
          // biome-ignore lint/suspicious/noArrayIndexKey: an entry has nothing else, and keeps its place.
          key={index}
          item={item}
          label={ph}
          placeholder={ph}
          maxLength={sub ? MOST_SHORT_TEXT : MOST_ITEM_TEXT}
          startsFocused={!sub && index === newPlace}
          isNeeded={items.length <= min}
          onChange={(fields) => onChange(withItem(items, index, fields))}
          onRemove={() => rearrange(withoutItem(items, index))}
        >
          {sub && (
            <TextField
              bare
              dense
              label={sub}
              placeholder={sub}
              maxLength={MOST_ITEM_TEXT}
              startsFocused={index === newPlace}
              value={textOf(item.p ?? '')}
              onChange={(text) => onChange(withItem(items, index, { p: cutText(text, MOST_ITEM_TEXT) }))}
            />
          )}
          <Weight weight={weightOf(item)} onChange={(n) => rearrange(withItem(items, index, { n }))} />
          <Chance percent={shownPercent(weightOf(item), sum)} gradeOf={words.gradeOf} />
        </DrawRow>
      ))}
      <Button
        dense
        icon="plus"
        disabled={items.length >= max}
        onPress={() => {
          setNewPlace(items.length);
          rearrange([...items, { t: newText(add), ...(sub && { p: newText(addSub) }), n: NEW_WEIGHT }]);
        }}
      >
        {`${unit}を足す`}
      </Button>
      <div class="draw-try">
        <Button dense icon="dice" onPress={tryOut}>
          100回引いてみる
        </Button>
        <p class="field-note">
          本当にこの割合で出るか
          <br />
          数字で確かめられます（配信には出ません）
        </p>
      </div>
      {tried.length > 0 && <Trial tried={tried} />}
    </div>
  );
}

interface ChanceBarProps extends Pick<ListWords, 'colourOf'> {
  items: readonly DrawItem[];
}

/** All of them side by side, each as wide as it is likely. */
export function ChanceBar({ items, colourOf }: ChanceBarProps) {
  return (
    <div class="draw-bar" aria-hidden="true">
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: as the rows below.
        <span key={index} title={item.t} style={{ flexGrow: weightOf(item), background: colourOf(item, index) }} />
      ))}
    </div>
  );
}

interface ChanceProps {
  percent: number;
  gradeOf: ListWords['gradeOf'] | undefined;
}

export function Chance({ percent, gradeOf }: ChanceProps) {
  const grade = gradeOf?.(percent);
  return (
    <span class="draw-chance" data-no-i18n>
      {`${percent}%`}
      {grade && <span style={{ background: grade.c }}>{grade.t}</span>}
    </span>
  );
}

function Weight({ weight, onChange }: { weight: number; onChange(weight: number): unknown }) {
  const step = (direction: 1 | -1) => onChange(nextWeight(weight, direction));
  return (
    <div class="number-box draw-weight">
      <button
        type="button"
        title="出にくくする"
        aria-label="出にくくする"
        disabled={weight <= 1}
        onClick={() => step(-1)}
      >
        <Icon name="minus" />
      </button>
      <span>{weight}</span>
      <button
        type="button"
        title="出やすくする"
        aria-label="出やすくする"
        disabled={weight >= 99}
        onClick={() => step(1)}
      >
        <Icon name="plus" />
      </button>
    </div>
  );
}

interface Tried {
  colour: string;
  name: string;
  count: number;
}

function Trial({ tried }: { tried: readonly Tried[] }) {
  return (
    <div class="draw-trial" role="status">
      <p>100回引いたら：</p>
      {tried.map(({ colour, name, count }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two entries may look the same.
        <p key={index}>
          <span style={{ color: colour }}>●</span>
          <span data-no-i18n>{name}</span>
          <span>{`${count}回`}</span>
        </p>
      ))}
    </div>
  );
}
