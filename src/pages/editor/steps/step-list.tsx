import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import type { Step } from '../../../rules/records.ts';
import { DragList, IconButton } from '../ui/index.ts';
import { RepeatChip, RepeatFields } from './repeat-chip.tsx';
import { kindOf } from './step-kinds.ts';
import { changeRow, copyRow, removeRow, type StepRow } from './step-rows.ts';

interface StepListProps {
  rows: readonly StepRow[];
  /** Gets the rows as they are by then. */
  onChange(change: (rows: readonly StepRow[]) => readonly StepRow[]): unknown;
  /** The one gift that sets off the rule; empty when it is something else. */
  giftName: string;
  /** The key of the row that was just added: the streamer goes on in its first field. */
  newKey: number | null;
}

/** What a rule does, from top to bottom. */
export function StepList({ rows, onChange, giftName, newKey }: StepListProps) {
  /** By their places: a row that takes another's has its panel open too. */
  const [open, setOpen] = useState<readonly number[]>([]);
  if (rows.length === 0) return <p class="step-none">ステップがありません。下のボタンで追加してください。</p>;
  return (
    <div class="steps">
      <DragList items={rows} keyOf={({ key }) => key} onMove={(moved) => onChange(() => moved)}>
        {({ key, step }, order, place) => (
          <StepLine
            step={step}
            order={order}
            warning={kindOf(step).warning?.(step, giftName)}
            isNew={key === newKey}
            isOpen={open.includes(place)}
            onToggle={() => setOpen(open.includes(place) ? open.filter((one) => one !== place) : [...open, place])}
            onChange={(changed) => onChange((all) => changeRow(all, key, changed))}
            onCopy={() => onChange((all) => copyRow(all, key))}
            onRemove={() => onChange((all) => removeRow(all, key))}
          />
        )}
      </DragList>
    </div>
  );
}

interface StepLineProps {
  step: Step;
  order: ComponentChildren;
  warning: string | null | undefined;
  isNew: boolean;
  isOpen: boolean;
  onToggle(): void;
  onChange(step: Step): unknown;
  onCopy(): unknown;
  onRemove(): unknown;
}

function StepLine({ step, order, warning, isNew, isOpen, onToggle, onChange, onCopy, onRemove }: StepLineProps) {
  const { name, Fields, repeats, Panel } = kindOf(step);
  const line = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!isNew) return;
    line.current?.querySelector<HTMLElement>('input, select')?.focus({ preventScroll: true });
    line.current?.scrollIntoView({ block: 'nearest' });
  }, [isNew]);
  return (
    <div ref={line} class="step">
      {order}
      <div class="step-body">
        <span class="step-name">{name(step)}</span>
        <div class="step-line">
          <div class="step-fields">
            {Fields ? (
              <Fields step={step} onChange={onChange} />
            ) : (
              <span class="step-word">ここではまだ変えられません。保存しても、そのまま残ります。</span>
            )}
          </div>
          {repeats && <RepeatChip repeats={repeats} step={step} isOpen={isOpen} onPress={onToggle} />}
          <IconButton icon="copy" label="コピー" onPress={onCopy} />
          <IconButton icon="trash" label="削除" danger onPress={onRemove} />
        </div>
        {repeats && isOpen && (
          <div class="step-panel">
            <RepeatFields repeats={repeats} step={step} onChange={onChange} />
            {Panel && <Panel step={step} onChange={onChange} />}
          </div>
        )}
        {warning && <p class="step-warning">{warning}</p>}
      </div>
    </div>
  );
}
