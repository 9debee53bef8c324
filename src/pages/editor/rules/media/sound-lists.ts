import { listOf, maybe, recordOf, shaped, text } from '../../../../rules/shape.ts';
import { searchable } from '../../../../rules/text.ts';
import { askFor } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';

/** Sounds that the member site offers, with the credit that belongs beside them. */
export interface SoundList {
  attribution: string;
  items: readonly ListedSound[];
}

export type ListedSound = Readonly<{ name?: string; url: string }>;

const LIST = recordOf<SoundList>({
  attribution: text,
  items: listOf(recordOf<ListedSound>({ name: maybe(text), url: text })),
});

const soundList = (name: string) =>
  createStore<SoundList>(() => askFor(`/api/sounds/${name}`, (told) => shaped(LIST, told)));

export const SOUND_LISTS = { popular: soundList('trending'), library: soundList('library') };

/** Reads a list when it is first needed, and again after a failure. */
export async function loadSounds(name: keyof typeof SOUND_LISTS): Promise<void> {
  const { state, read } = SOUND_LISTS[name];
  const { is } = state.peek();
  if (is === 'unread' || is === 'failed') await read();
}

/** Those whose name has the text in it, in any letter case. */
export function soundsNamed(sounds: readonly ListedSound[], text: string): readonly ListedSound[] {
  const wanted = searchable(text.trim());
  return wanted ? sounds.filter(({ name = '' }) => searchable(name).includes(wanted)) : sounds;
}
