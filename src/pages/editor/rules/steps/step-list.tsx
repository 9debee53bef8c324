import { type Signal, useComputed, useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { Step } from '../../../../rules/records.ts';
import { DragList, Icon, IconButton, useRowFocus } from '../../ui/index.ts';
import { watchDeleted } from '../roulettes/index.ts';
import { RepeatChip, RepeatFields } from './repeat-chip.tsx';
import type { Repeated } from './repeats.ts';
import type { StepKind, StepProps } from './step-kind.ts';
import { kindOf as ownKindOf } from './step-kinds.ts';
import { changeRow, copyRow, removeRow, type StepRow } from './step-rows.ts';

interface StepListProps {
  rows: readonly StepRow[];
  /** Gets the rows as they are by then. Always the same function, or each key that is typed would draw all rows. */
  onChange(change: (rows: readonly StepRow[]) => readonly StepRow[]): unknown;
  /** The one gift that sets off the rule; empty when it is something else. */
  giftName: string;
  /** The key of the row that was just added: the streamer goes on in its first field. */
  newKey: number | null;
  /** For a page with kinds of its own. */
  kindOf?(step: Step): StepKind;
  /** What stands on the button over the repeats. */
  repeatLabels?(repeated: Repeated): string[];
}

const stepNameId = (key: string | number) => `step-name-${key}`;

/** What a rule does, from top to bottom. */
export function StepList({ rows, onChange, giftName, newKey, kindOf = ownKindOf, repeatLabels }: StepListProps) {
  /** By their places: a row that takes another's has its panel open too. */
  const open = useSignal<readonly number[]>([]);
  // A step that goes on naming a deleted roulette would seem to have one.
  useEffect(
    () =>
      watchDeleted((ids) =>
        onChange((all) =>
          all.map((row) =>
            row.step.type === 'roulette' && ids.includes(String(row.step.rouletteTagId))
              ? { ...row, step: { ...row.step, rouletteTagId: null } }
              : row,
          ),
        ),
      ),
    [onChange],
  );
  const notes = new Set(rows.map(({ step }) => kindOf(step).note?.()).filter(Boolean));
  // The list goes with its last step.
  const parts = useRowFocus<HTMLDivElement>();
  return (
    <div ref={parts} class="steps">
      {rows.length === 0 ? (
        <p class="step-none">ステップがありません。下のボタンで追加してください。</p>
      ) : (
        <DragList items={rows} keyOf={({ key }) => key} nameId={stepNameId} onMove={(moved) => onChange(() => moved)}>
          {(row, order, place) => (
            <div class="step">
              {order}
              <StepBody
                row={row}
                place={place}
                open={open}
                isNew={row.key === newKey}
                giftName={giftName}
                kind={kindOf(row.step)}
                repeatLabels={repeatLabels}
                onChange={onChange}
              />
            </div>
          )}
        </DragList>
      )}
      {[...notes].map((note) => (
        <p key={note} class="step-warning" role="status">
          <Icon name="warn" />
          {note}
        </p>
      ))}
    </div>
  );
}

interface StepBodyProps extends Pick<StepListProps, 'giftName' | 'onChange'> {
  row: StepRow;
  place: number;
  open: Signal<readonly number[]>;
  isNew: boolean;
  kind: StepKind;
  repeatLabels: StepListProps['repeatLabels'] | undefined;
}

function StepBody({ row: { key, step }, place, open, isNew, giftName, kind, repeatLabels, onChange }: StepBodyProps) {
  const { name, Fields, More, repeats, Panel, warning } = kind;
  const isOpen = useComputed(() => open.value.includes(place)).value;
  const warned = warning?.(step, giftName);
  const props: StepProps = {
    step,
    onChange: (changed) => onChange((rows) => changeRow(rows, key, changed)),
    onChangeAll: (change) => onChange((rows) => rows.map((row) => ({ ...row, step: change(row.step) }))),
  };

  const body = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!isNew) return;
    body.current?.querySelector<HTMLElement>('input, select')?.focus({ preventScroll: true });
    body.current?.scrollIntoView({ block: 'nearest' });
  }, [isNew]);

  return (
    <div ref={body} class="step-body">
      <span id={stepNameId(key)} class="step-name">
        {name(step)}
      </span>
      <div class="step-line">
        <div class="step-fields">
          {Fields ? (
            <Fields {...props} />
          ) : (
            <span class="step-word">ここではまだ変えられません。保存しても、そのまま残ります。</span>
          )}
        </div>
        {repeats && (
          <RepeatChip
            repeats={repeats}
            step={step}
            isOpen={isOpen}
            labelsOf={repeatLabels}
            onPress={() => {
              open.value = isOpen ? open.value.filter((one) => one !== place) : [...open.value, place];
            }}
          />
        )}
        <IconButton icon="copy" label="コピー" onPress={() => onChange((rows) => copyRow(rows, key))} />
        <IconButton icon="trash" label="削除" danger onPress={() => onChange((rows) => removeRow(rows, key))} />
      </div>
      {More && <More {...props} />}
      {repeats && isOpen && (
        <div class="step-panel">
          <RepeatFields repeats={repeats} {...props} />
          {Panel && <Panel {...props} />}
        </div>
      )}
      {warned && <p class="step-warning">{warned}</p>}
    </div>
  );
}
