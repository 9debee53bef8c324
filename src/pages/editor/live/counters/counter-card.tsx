import { Button, IconButton, Menu } from '../../ui/index.ts';
import {
  adjustCounter,
  type Counter,
  counterKeeper,
  counters,
  RESETS,
  type ResetKind,
  resetCounter,
} from './counters.ts';

interface CounterCardProps {
  /** The stream shows the win and its goal. */
  hasWin: boolean;
}

/** Puts right what was counted wrongly, in the middle of a live. */
export function CounterCard({ hasWin }: CounterCardProps) {
  const kinds = (Object.keys(RESETS) as ResetKind[]).filter((kind) => hasWin || (kind !== 'win' && kind !== 'goal'));
  return (
    <section class="counters">
      <h3>数値の補正・リセット</h3>
      {hasWin && <CounterRow kind="win" />}
      {hasWin && <CounterRow kind="goal" />}
      <div class="counters-resets">
        <Menu
          look="quiet"
          button="個別リセット"
          items={kinds.map((kind) => ({ label: RESETS[kind].label, onPress: () => resetCounter(kind) }))}
        />
        <Button kind="danger" onPress={() => counterKeeper().resetAll()}>
          全部リセット
        </Button>
      </div>
    </section>
  );
}

function CounterRow({ kind }: { kind: Counter }) {
  const { label } = RESETS[kind];
  return (
    <div class="counter">
      <span>{label}</span>
      <IconButton icon="minus" label={`${label} を1減らす`} onPress={() => void adjustCounter(kind, -1)} />
      <output>{counters.value?.[kind] ?? '-'}</output>
      <IconButton icon="plus" label={`${label} を1増やす`} onPress={() => void adjustCounter(kind, 1)} />
    </div>
  );
}
