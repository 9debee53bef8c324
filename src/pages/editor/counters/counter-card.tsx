import { Button, IconButton, Menu } from '../ui/index.ts';
import { adjustCounter, type Counter, counters, RESETS, resetAllCounters, resetCounter } from './counters.ts';

interface CounterCardProps {
  /** The stream shows the win and its goal. */
  hasWin: boolean;
}

/** Puts right what was counted wrongly, in the middle of a live. */
export function CounterCard({ hasWin }: CounterCardProps) {
  const { win, goal, ...others } = RESETS;
  return (
    <section class="counters">
      <h3>数値の補正・リセット</h3>
      {hasWin && <CounterRow kind="win" />}
      {hasWin && <CounterRow kind="goal" />}
      <div class="counters-resets">
        <Menu
          look="quiet"
          button="個別リセット"
          items={Object.values(hasWin ? RESETS : others).map((reset) => ({
            label: reset.label,
            onPress: () => resetCounter(reset),
          }))}
        />
        <Button kind="danger" onPress={resetAllCounters}>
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
      <IconButton icon="minus" label={`${label} を1減らす`} onPress={() => adjustCounter(kind, -1)} />
      <output>{counters.value?.[kind] ?? '-'}</output>
      <IconButton icon="plus" label={`${label} を1増やす`} onPress={() => adjustCounter(kind, 1)} />
    </div>
  );
}
