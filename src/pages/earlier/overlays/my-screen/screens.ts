import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { WebMyScreen } from '../../../../rules/editor/sets.ts';
import type { MyScreen } from '../../../../rules/records.ts';
import { createLayoutRecord, type LayoutRecord } from '../../../editor/overlay/my-screen/layouts.ts';
import { type Answer, ask } from '../../../editor/saving/request.ts';
import { registerSave } from '../../../editor/saving/save-gate.ts';
import type { SavedRecord } from '../../../editor/saving/saved-record.ts';
import { createStore } from '../../../editor/saving/store.ts';
import { addNotice } from '../../../editor/ui/index.ts';
import { flushEditor } from '../../../overlays/my-screen/index.ts';
import { topTab } from '../../page/tabs.ts';
import { joinUndo } from '../../page/undo.ts';

/** The streamer's five arrangements of overlays, called slots. One is on stream, and one is edited: it may be another. */
interface Screens {
  myScreens: readonly MyScreen[];
  myScreenActive: number;
}

const readAll = () => ask<Screens>('GET', '/api/overlay/my-screens', { isFresh: true });
const list = createStore<Screens>(readAll);
export const { value: screens, state: screensState, read: readScreens } = list;

export const streamedSlot = computed(() => screens.value?.myScreenActive ?? 0);

const chosen = signal<number | null>(null);
export const editedSlot: ReadonlySignal<number> = computed(() => chosen.value ?? streamedSlot.value);

export function editSlot(slot: number): void {
  chosen.value = slot;
}

/** Each time it begins with the one on stream. */
export async function openScreens(): Promise<void> {
  chosen.value = null;
  await readScreens();
}

export async function streamEditedSlot(): Promise<void> {
  const slot = editedSlot.peek();
  const answer = await ask<Pick<Screens, 'myScreenActive'>>('PUT', '/api/overlay/my-screen-active', { body: { slot } });
  const shown = screens.peek();
  if (!answer.ok || !shown) {
    addNotice('切り替えに失敗しました', 5000);
    return;
  }
  const { myScreenActive } = answer.data;
  list.set({ ...shown, myScreenActive });
  addNotice(`枠${myScreenActive + 1}を配信で使います（OBSは最大5秒で切替）`, 5000);
}

interface OpenedScreen {
  record: SavedRecord<LayoutRecord>;
  isShown: ReadonlySignal<boolean>;
}

const isShown = computed(() => topTab.value === 'overlay');
const opened = new Map<number, OpenedScreen>();

/** The arrangement of a slot. It may be unread. */
export function screenAt(slot: number): OpenedScreen {
  const screen = opened.get(slot) ?? openScreen(slot);
  opened.set(slot, screen);
  return screen;
}

function openScreen(slot: number): OpenedScreen {
  const record = createLayoutRecord(slot, { read: readScreen, write: writeScreen });
  // A move by arrow keys may still wait.
  const flush = () => {
    flushEditor();
    return record.flush();
  };
  const leave = () => {
    flushEditor();
    record.leave();
  };
  registerSave(flush, leave);
  joinUndo({ ...record, flush }, 'マイ画面の配置');
  return { record, isShown };
}

async function readScreen(slot: number): Promise<Answer<WebMyScreen>> {
  const answer = await readAll();
  return screenIn(answer, slot, answer.ok ? answer.data.myScreens[slot] : undefined);
}

async function writeScreen(body: WebMyScreen, keepalive: boolean): Promise<Answer<WebMyScreen>> {
  const answer = await ask<{ screen?: MyScreen }>('PUT', '/api/overlay/my-screen', { body, keepalive });
  return screenIn(answer, body.slot, answer.ok ? answer.data.screen : undefined);
}

function screenIn(answer: Answer<unknown>, slot: number, screen: MyScreen | undefined): Answer<WebMyScreen> {
  if (!answer.ok) return answer;
  return screen ? { ...answer, data: { slot, ...screen } } : { ...answer, ok: false, data: {} };
}
