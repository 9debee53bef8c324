import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { appConfirm } from '../../../ui/index.ts';
import { blank, type EditedEffect, type EffectBody, type EffectItem, storedForm } from './effect.ts';
import { effects, findEffect } from './effect-list.ts';
import { type OpenedEffect, openEffect } from './effect-record.ts';

/** The effect that is being edited. While there are any, one of them is. */
const now = signal<OpenedEffect | null>(null);
export const opened: ReadonlySignal<OpenedEffect | null> = now;
export const edited: ReadonlySignal<EditedEffect | null> = computed(() => now.value?.record.value.value ?? null);

/** Its window is open. */
export const isWindowOpen = signal(false);
/** The key of the item whose fields are shown, and whose frame is lit. */
export const selectedItem = signal<number | null>(null);

interface Opening {
  /** The place of the item that is selected. */
  item?: number;
  withWindow?: boolean;
}

type Effect = EffectBody & { id?: number };

function open(wanted: Effect | null, { item = 0, withWindow = false }: Opening = {}) {
  const next = wanted && openEffect(wanted);
  now.value = next;
  selectedItem.value = edited.peek()?.items[item]?.key ?? null;
  isWindowOpen.value = withWindow && next !== null;
}

let wishes = 0;

/** Opens another effect once this one is saved. False when the streamer stays with it. */
export async function switchTo(next: Effect, opening?: Opening): Promise<boolean> {
  const wish = ++wishes;
  const left = now.peek();
  if (left && !(await isSaved(left))) {
    // Another one was pressed since, or this one is gone.
    if (wish !== wishes || now.peek() !== left) return false;
    const isSure = await appConfirm(
      '保存できていない変更があります（通信を確認してください）。変更を捨てて切り替えますか？',
      { okLabel: '捨てて切り替える' },
    );
    if (!isSure) return false;
  }
  if (wish !== wishes) return false;
  left?.drop();
  open(findEffect(next.id ?? null) ?? next, opening);
  return true;
}

/** The streamer may go on changing it meanwhile. */
async function isSaved({ record }: OpenedEffect): Promise<boolean> {
  while (await record.flush()) if (record.state.peek().is !== 'saving') return true;
  return false;
}

export function newEffect(): Promise<boolean> {
  return switchTo(blank(), { withWindow: true });
}

/** Without saving it. */
export function leaveEffect(): void {
  now.peek()?.drop();
  open(effects.peek()?.[0] ?? null);
}

export function changeEffect(fields: Partial<EditedEffect>): void {
  now.peek()?.record.change(fields);
}

export function changeItems(change: (items: readonly EffectItem[]) => readonly EffectItem[]): void {
  const shown = edited.peek();
  if (shown) changeEffect({ items: change(shown.items) });
}

export function changeItem(key: number, fields: Partial<EffectItem>): void {
  changeItems((items) => items.map((item) => (item.key === key ? { ...item, ...fields } : item)));
}

/** The list may bring news: of this effect, or that it is gone. */
export function followList(): void {
  effect(() => {
    const all = effects.value;
    if (all) queueMicrotask(followNews);
  });
}

function followNews() {
  const shown = now.peek();
  if (!shown && !effects.peek()?.length) return;
  const id = shown?.id.peek() ?? null;
  const listed = findEffect(id);
  const effect = edited.peek();
  if (!shown || (id !== null && !listed)) leaveEffect();
  else if (listed && effect && storedForm(listed) !== storedForm(effect)) void shown.record.read();
}
