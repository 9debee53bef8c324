/** One day's attendance for many viewers at once: they are picked in the ranking. */
import { computed, signal } from '@preact/signals';
import { addNotice, appConfirm } from '../../../ui/index.ts';
import { NOT_SAVED, setManual } from '../attendance.ts';
import { today } from '../conditions.ts';
import { md } from '../formats.ts';

export const isMarking = signal(false);
/** By their ids: they stay picked whatever the list shows meanwhile. */
export const picked = signal<ReadonlySet<string>>(new Set());

const chosenDay = signal<string | null>(null);
export const markedDay = computed(() => chosenDay.value ?? today.value);

export function chooseMarkedDay(day: string): void {
  chosenDay.value = day;
}

export function startMarking(): void {
  isMarking.value = true;
  picked.value = new Set();
}

export function stopMarking(): void {
  isMarking.value = false;
  picked.value = new Set();
}

export function togglePick(viewerId: string): void {
  const now = new Set(picked.value);
  if (!now.delete(viewerId)) now.add(viewerId);
  picked.value = now;
}

/** True when the list has changed by it. */
export async function markPicked(): Promise<boolean> {
  const [viewers, day] = [[...picked.value], markedDay.value];
  if (!viewers.length || !day) return false;
  const question = `${md(day)} に、選んだ ${viewers.length} 人の出席を付けます。あとから1人ずつ取り消せます。`;
  if (!(await appConfirm(question, { okLabel: '付ける' }))) return false;
  const answer = await setManual(viewers, day, true);
  if (!answer.ok) {
    addNotice(answer.data.error === 'future_day' ? '未来の日には付けられません。' : NOT_SAVED);
    return false;
  }
  const { changed = 0, skipped = 0 } = answer.data;
  const rest = skipped ? `（${skipped} 人はもう来ていました）` : '';
  addNotice(`${md(day)} に ${changed} 人の出席を付けました${rest}`);
  stopMarking();
  return true;
}
