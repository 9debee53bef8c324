import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import type { OverlayProfile } from '../../../rules/records.ts';
import { type Answer, ask, type Failure, reasonOf } from '../../editor/saving/request.ts';
import { flushSaves, registerSave } from '../../editor/saving/save-gate.ts';
import { createSavedRecord, type SavedRecord } from '../../editor/saving/saved-record.ts';
import { createStore, type Store } from '../../editor/saving/store.ts';
import { addNotice, appAlert, appConfirm } from '../../editor/ui/index.ts';
import { currentSet, streamerData } from '../page/streamer-data.ts';
import { joinUndo } from '../page/undo.ts';

/** The looks that the open set has ready. The one that is chosen is edited, and the overlays show it. */

interface Looks {
  profiles: readonly OverlayProfile[];
  limit: number;
  /** The settings of a new look. */
  defaults: object;
  activeProfileId: number | null;
}

const PATH = '/api/overlay/profiles';
const PAUSE_MS = 300;

const list: Store<Looks> = createStore<Looks>(async (setId) => {
  const answer = await ask<Looks>('GET', `${PATH}?setId=${setId}`);
  return answer.ok ? answer : { ...answer, message: 'プロファイルの読み込みに失敗しました' };
}, readLooks);
export const { value: looks, state: looksState } = list;

export interface OpenedLook {
  id: number;
  record: SavedRecord<OverlaySettings>;
}

/** Of all looks that were open, by their ids. */
const records = new Map<number, { setId: number; record: OpenedLook['record']; forget(): void }>();

const chosen = signal<OpenedLook | null>(null);
/** Null while the set's looks are unread, or when it has none. */
export const openedLook: ReadonlySignal<OpenedLook | null> = computed(() =>
  list.value.value?.profiles.some(({ id }) => id === chosen.value?.id) ? chosen.value : null,
);
/** For the previews, which follow each movement. */
export const lookNews = computed(() => {
  const settings = openedLook.value?.record.value.value;
  return settings ? { type: 'plumivo-overlay-settings', settings } : null;
});

export function followLooks(): void {
  const setId = computed(() => currentSet.value?.id);
  effect(() => {
    if (setId.value !== undefined) void readLooks(setId.value);
  });
  effect(() => {
    const sets = streamerData.value?.sets;
    for (const [id, look] of records) if (!sets?.some((set) => set.id === look.setId)) forgetLook(id);
  });
}

/** What was edited last stays open. A set that is opened anew begins with the look that its overlays show. */
export async function readLooks(setId = Number(list.owner.peek())): Promise<void> {
  if (!(await list.read(String(setId)))) return;
  const { profiles, activeProfileId } = list.value.peek() as Looks;
  const byId = (wanted: number | null | undefined) => profiles.find(({ id }) => id === wanted);
  openLook(byId(chosen.peek()?.id) ?? byId(activeProfileId) ?? profiles[0]);
}

export async function selectLook(look: OverlayProfile): Promise<void> {
  await flushSaves();
  // Another set may be open by now.
  if (Number(list.owner.peek()) === look.setId) openLook(look);
  showInOverlays(look.id);
}

export async function createLook(): Promise<void> {
  const { profiles, defaults } = list.value.peek() as Looks;
  const setId = Number(list.owner.peek());
  const body = { setId, name: `プロファイル${profiles.length + 1}`, settings: defaults };
  const answer = await ask<{ profile: OverlayProfile }>('POST', PATH, { body });
  if (!answer.ok) return tellRefusal(answer, '作成に失敗しました');
  const { profile } = answer.data;
  showInOverlays(profile.id);
  if (setId !== Number(list.owner.peek())) return;
  openLook(profile);
  await readLooks();
}

export async function deleteLook({ id, name }: OverlayProfile): Promise<void> {
  const isSure = await appConfirm(`プロファイル「${name}」を削除しますか？`, { okLabel: '削除する', danger: true });
  if (!isSure) return;
  const answer = await ask('DELETE', `${PATH}/${id}`);
  if (!answer.ok) return tellRefusal(answer, '削除に失敗しました');
  forgetLook(id);
  await readLooks();
}

export async function renameLook(look: OverlayProfile, typed: string): Promise<boolean> {
  const name = typed.trim();
  if (!name || name === look.name) return true;
  const answer = await ask('PUT', `${PATH}/${look.id}`, { body: { name } });
  if (answer.ok) await readLooks();
  else tellRefusal(answer, '名前変更に失敗しました');
  return true;
}

/** Perhaps the list is old: another window has looks of this set too. */
function tellRefusal(answer: Failure, text: string) {
  void appAlert(reasonOf(answer, text));
  void readLooks();
}

/** Nobody waits for the answer: the page's own previews show the look already. */
function showInOverlays(profileId: number) {
  void ask('POST', '/api/overlay/active-profile', { body: { profileId } });
}

function openLook(look: OverlayProfile | undefined) {
  const known = look && records.get(look.id);
  void known?.record.read();
  chosen.value = look ? { id: look.id, record: known?.record ?? createRecord(look) } : null;
}

/** It is gone, and so is all that could be taken back in it. */
function forgetLook(id: number) {
  records.get(id)?.forget();
  records.delete(id);
}

function createRecord({ id, setId, settings }: OverlayProfile): OpenedLook['record'] {
  const record = createSavedRecord<OverlaySettings>({
    pauseMs: PAUSE_MS,
    first: settings,
    async read() {
      const answer = await ask<Looks>('GET', `${PATH}?setId=${setId}`);
      return settingsIn(answer, answer.ok ? answer.data.profiles.find((look) => look.id === id) : undefined);
    },
    async save(value, { keepalive }) {
      if (!records.has(id)) return GONE;
      const answer = await ask<{ profile: OverlayProfile }>('PUT', `${PATH}/${id}`, {
        body: { settings: value },
        keepalive,
      });
      return answer.ok ? settingsIn(answer, answer.data.profile) : answer;
    },
    tellUnsaved({ status }) {
      if (!records.has(id)) return '';
      const message = '保存できませんでした（変更は反映されていません）';
      addNotice(message, 5000);
      if (status === GONE.status) {
        forgetLook(id);
        void readLooks();
      }
      return message;
    },
  });
  const ends = [registerSave(record.flush, record.leave), joinUndo(record, 'ギフト一覧・スマートバーの設定')];
  records.set(id, { setId, record, forget: () => ends.forEach((end) => void end()) });
  return record;
}

const GONE = { ok: false, status: 404, data: {}, message: '' } as const;

function settingsIn(answer: Answer<unknown>, look: OverlayProfile | undefined): Answer<OverlaySettings> {
  if (!answer.ok) return answer;
  return look ? { ...answer, data: look.settings } : GONE;
}
