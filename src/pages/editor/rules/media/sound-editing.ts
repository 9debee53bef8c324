import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { WebSound } from '../../../../rules/editor/rules.ts';
import { place } from '../../frame/place.ts';
import { pcToast } from '../../ui/index.ts';
import { ingestSound, uploadSound } from './upload.ts';

/** Stores what was chosen; null for silence. False when it failed, which the streamer has been told by then. */
export type SaveSound = (sound: WebSound | null) => Promise<boolean>;

/** One opening of the sound window. What it stores is for whoever opened it, also after the window has been closed. */
export interface SoundEditing {
  readonly draft: ReadonlySignal<SoundDraft>;
  /** Null until a file is chosen. */
  readonly upload: ReadonlySignal<SoundUpload | null>;
  readonly isSaving: ReadonlySignal<boolean>;
  /** The sound as it would be stored, or heard. Empty: none. */
  readonly url: ReadonlySignal<string>;
  /** Closing the window would lose a sound, or what was set of it. */
  isChanged(): boolean;
  change(fields: Partial<Omit<SoundDraft, 'kept'>>): void;
  bring(file: File): void;
  /** Completes when it is done. True when the draft is stored as it is by then. */
  save(): Promise<boolean>;
  /** One from a list, in place of the draft. */
  choose(sound: WebSound): Promise<boolean>;
  remove(): Promise<boolean>;
  /** The window is closed. */
  leave(): void;
}

interface SoundDraft {
  /** What stands in the field for an address. */
  typed: string;
  /** A sound that is stored already. It counts while nothing is typed. */
  kept: string;
  name: string;
  volume: number;
}

type SoundUpload = { is: 'sending' | 'there'; name: string } | { is: 'failed'; message: string };

/** Nobody has given the sound a name: it has that of the file which it was. */
const IS_FILE_NAME = /\.(mp3|wav|ogg|m4a|webm|aac)$/i;

/** `bring`, `keepFile`: give a sound from elsewhere in the web, or a file, the address under which it is stored. */
export function editSound(
  stored: WebSound | null,
  store: SaveSound,
  bring = ingestSound,
  keepFile = uploadSound,
): SoundEditing {
  const { url: first = '', name = '', volume = 100 } = stored ?? {};
  const draft = signal<SoundDraft>({
    typed: isOurs(first) ? '' : first,
    kept: isOurs(first) ? first : '',
    name,
    volume,
  });
  const url = computed(() => draft.value.typed.trim() || draft.value.kept);
  const upload = signal<SoundUpload | null>(null);
  const isSaving = signal(false);
  // Without a sound, its name and volume are nothing to lose.
  const soundNow = () => url.value && JSON.stringify(draft.value);
  const begunWith = soundNow();

  let newestFile: File | null = null;
  let arrival = Promise.resolve(true);
  let isLeft = false;

  async function receive(file: File): Promise<boolean> {
    newestFile = file;
    upload.value = { is: 'sending', name: file.name };
    const answer = await keepFile(file);
    // Something else was chosen since.
    if (newestFile !== file) return true;
    if (answer.ok) {
      const { name } = draft.value;
      const isOwn = name !== '' && !IS_FILE_NAME.test(name);
      draft.value = { ...draft.value, typed: '', kept: answer.data, name: isOwn ? name : file.name };
      upload.value = { is: 'there', name: file.name };
    } else {
      const message = answer.message || 'アップロードに失敗しました';
      upload.value = { is: 'failed', message };
      if (isLeft) pcToast(message);
    }
    return answer.ok;
  }

  async function keep(sound: WebSound): Promise<boolean> {
    if (isOurs(sound.url) || sound.url === stored?.url) return store(sound);
    const named = { ...sound, name: sound.name || nameIn(sound.url) };
    const answer = await bring(named);
    if (answer.ok) return store({ ...named, url: answer.data });
    pcToast(answer.message || 'この音源の保存に失敗しました');
    return false;
  }

  async function once(save: () => Promise<boolean>): Promise<boolean> {
    if (isSaving.value) return false;
    isSaving.value = true;
    const isDone = await save();
    isSaving.value = false;
    return isDone;
  }

  return {
    draft,
    url,
    upload,
    isSaving,
    isChanged: () => upload.value?.is === 'sending' || soundNow() !== begunWith,
    change(fields) {
      if (fields.typed !== undefined) newestFile = null;
      if (fields.typed !== undefined && upload.value?.is !== 'there') upload.value = null;
      draft.value = { ...draft.value, ...fields };
    },
    bring(file) {
      arrival = receive(file);
    },
    save: () =>
      once(async () => {
        if (upload.value?.is === 'sending' && !(await arrival)) return false;
        const sent = draft.value;
        const { name, volume } = sent;
        const isStored = await (url.value ? keep({ url: url.value, name, volume }) : store(null));
        return isStored && draft.value === sent;
      }),
    choose: (sound) => once(() => keep(sound)),
    remove: () => once(() => store(null)),
    leave() {
      isLeft = true;
    },
  };
}

/** It lies on the member site or, for the program, on this machine, and stays there. */
function isOurs(url: string): boolean {
  return url.startsWith('/wa/') || (place.inProgram && url.startsWith('/action-files/'));
}

/** What a sound of the web is called by when the streamer gives it no name. */
export function nameIn(url: string): string {
  try {
    const { protocol, pathname } = new URL(url);
    return protocol.startsWith('http') ? decodeURIComponent(pathname.split('/').at(-1) ?? '') : '';
  } catch {
    return '';
  }
}
