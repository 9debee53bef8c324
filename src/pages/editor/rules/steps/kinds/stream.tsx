import type { WebRoulette } from '../../../../../rules/editor/rules.ts';
import { normMultTargets } from '../../../../../rules/matching/trigger-match.ts';
import type { Step } from '../../../../../rules/records.ts';
import { asRecord, numberOr } from '../../../../../rules/values.ts';
import { Button, keyedText, NumberField, Select, SliderRow, TickBox } from '../../../ui/index.ts';
import { lacksGifts, openRouletteModal, rouletteLoops, roulettes } from '../../roulettes/index.ts';
import type { KindOffer, StepKind, StepProps } from '../step-kind.ts';

/** Steps that act on the stream's own numbers and on its gift list. */

export const goal = counter('goal', () => 'ゴール', {
  label: 'ゴールの数',
  note: '目標の数を足す・引く・そろえる',
  icon: 'target',
});
export const win = counter('win', () => keyedText('（勝ちの数の）Win', 'win'), {
  label: 'Win の数',
  note: '勝ち数を足す・引く・そろえる',
  icon: 'trophy',
});

function counter(
  type: 'goal' | 'win',
  name: () => string,
  offer: Pick<KindOffer, 'label' | 'note' | 'icon'>,
): StepKind {
  return {
    name,
    offer: { tab: 'gimmick', ...offer, create: () => ({ type, delta: 1 }) },
    Fields: CounterFields,
  };
}

/** The largest number that a shared rule may bring. */
const MOST = 100_000;
/** Where the number is kept, what it is at first, and what it does. */
const COUNTER_MODES = {
  add: ['delta', 1, '（マイナスで減らす）'],
  set: ['value', 0, '（この数にそろえる）'],
} as const;

function CounterFields({ step, onChange }: StepProps) {
  const mode: keyof typeof COUNTER_MODES = step.mode === 'set' ? 'set' : 'add';
  const [field, usual, note] = COUNTER_MODES[mode];
  return (
    <>
      <Select
        bare
        dense
        label="変え方"
        value={mode}
        options={[
          { value: 'add', label: '増やす・減らす' },
          { value: 'set', label: 'この数にする' },
        ]}
        onChange={(newMode) => onChange(withCounterMode(step, newMode))}
      />
      <NumberField
        bare
        label="数"
        min={-MOST}
        max={MOST}
        value={numberOr(step[field], usual)}
        onChange={(number) => onChange({ ...step, [field]: number })}
      />
      <span class="step-word">{note}</span>
    </>
  );
}

/** Adding to a counter, or setting it. A step that sets holds nothing that could be added by mistake. */
function withCounterMode({ type }: Step, mode: 'add' | 'set'): Step {
  return mode === 'set' ? { type, mode, value: 0 } : { type, delta: 1 };
}

export const roulette = {
  name: () => 'ギフト一覧のルーレット',
  offer: {
    tab: 'overlay',
    label: 'ギフト一覧のルーレット',
    note: 'ギフト一覧の上で光が回って1つ選ぶ',
    icon: 'slot',
    art: 'step/giftlist',
    create: () => ({ type: 'roulette', rouletteTagId: null, seconds: 15 }),
  },
  Fields(props) {
    const { step, onChange } = props;
    const takeFirst = (id: number) => onChange({ ...step, rouletteTagId: id });
    return (
      <RouletteFields
        {...props}
        tags={roulettes.value ?? []}
        onManage={() => openRouletteModal(numberOr(step.rouletteTagId, null) === null ? takeFirst : null)}
      />
    );
  },
  warning({ rouletteTagId }, giftName) {
    if (lacksGifts(rouletteTagId))
      return 'ギフトは、アクション一覧のカードにある「ルーレット対象外」を押して入れます。';
    return rouletteLoops(giftName, rouletteTagId) ? '当たると回り続けます' : null;
  },
} satisfies StepKind;

interface RouletteFieldsProps extends StepProps {
  /** What can be spun. */
  tags: readonly Pick<WebRoulette, 'id' | 'name'>[];
  /** The way to change them, where there is one from here. */
  onManage?(): unknown;
}

export function RouletteFields({ step, onChange, tags, onManage }: RouletteFieldsProps) {
  return (
    <>
      <Select
        bare
        dense
        label="回すタグ"
        value={numberOr(step.rouletteTagId, null)}
        options={[
          { value: null, label: '（タグ未選択）' },
          ...tags.map(({ id, name }) => ({ value: id, label: name, isName: true })),
        ]}
        onChange={(id) => onChange({ ...step, rouletteTagId: id })}
      />
      {onManage && (
        <Button dense title="ルーレットを作る・直す" onPress={onManage}>
          管理
        </Button>
      )}
      <SliderRow
        bare
        label="回転時間"
        unit="秒"
        min={5}
        max={30}
        value={numberOr(step.seconds, 15)}
        onChange={(seconds) => onChange({ ...step, seconds })}
      />
    </>
  );
}

/** What a multiplier counts more often, until the streamer chooses otherwise. */
const MULTIPLIED = normMultTargets(null);
const TARGETS = { action: 'アクション', coin: 'コイン', ranking: 'ランキング' };

export const multiplier = {
  name: () => '倍率',
  offer: {
    tab: 'gimmick',
    label: '倍率',
    note: 'ギフトを2倍などにする',
    icon: 'close',
    create: () => ({ type: 'multiplier', factor: 2, seconds: 30, targets: MULTIPLIED }),
  },
  Fields({ step, onChange }) {
    const targets = asRecord(step.targets ?? MULTIPLIED);
    return (
      <>
        <NumberField
          bare
          label="ギフト倍率（1〜10倍）"
          min={1}
          max={10}
          value={numberOr(step.factor, 2)}
          onChange={(factor) => onChange({ ...step, factor })}
        />
        <span class="step-word">倍を</span>
        <NumberField
          bare
          label="継続時間（1〜600秒）"
          min={1}
          max={600}
          value={numberOr(step.seconds, 30)}
          onChange={(seconds) => onChange({ ...step, seconds })}
        />
        <span class="step-word">秒間</span>
        <span class="step-ticks">
          {Object.entries(TARGETS).map(([name, label]) => (
            <TickBox
              key={name}
              label={label}
              on={Boolean(targets[name])}
              onChange={(isOn) => onChange({ ...step, targets: { ...targets, [name]: isOn } })}
            />
          ))}
        </span>
      </>
    );
  },
} satisfies StepKind;
