import { normalizeEffect } from '../../../../../rules/matching/effects.ts';
import type { Trigger } from '../../../../../rules/records.ts';
import { each, listOf, maybe, number, recordOf, type Shape, shaped, text } from '../../../../../rules/shape.ts';
import { askFor } from '../../../saving/request.ts';
import { createStore } from '../../../saving/store.ts';
import { fitAll } from '../stage/fit.ts';
import { blank, editedOf, type StoredItem } from './effect.ts';
import type { Medium } from './items.ts';
import { changeEffect, selectedItem, switchTo } from './opened.ts';
import { say } from './requests.ts';
import { ITEM, TRIGGER } from './shapes.ts';

/** What the member site has ready for effects. */
interface Library {
  items: readonly Medium[];
  sets: readonly ReadySet[];
}

interface ReadySet {
  name: string;
  desc?: string;
  trigger?: Trigger;
  /** Frame, layer and volume may be missing. */
  items: readonly StoredItem[];
}

const choice = text as Shape<never>;
const MEDIUM = recordOf<Medium>({
  kind: choice,
  ...each(text, 'url', 'name'),
  bg: maybe(choice),
  volume: maybe(number),
  ...each(maybe(text), 'introUrl', 'outroUrl'),
});
const READY_SET = recordOf<ReadySet>({ name: text, desc: maybe(text), trigger: maybe(TRIGGER), items: listOf(ITEM) });
const LIBRARY = recordOf<Library>({ items: listOf(MEDIUM), sets: listOf(READY_SET) });

const store = createStore<Library>(() => askFor('/fx-lib/manifest.json', (told) => shaped(LIBRARY, told)));
export const library = store.value;

/** Reads it until it has been read once. False when it isn't there, which the streamer has been told by then. */
export async function loadLibrary(): Promise<boolean> {
  if (library.peek() || (await store.read())) return true;
  say('用意された素材を読み込めませんでした。');
  return false;
}

export async function makeFromSet(set: ReadySet): Promise<void> {
  if (!(await switchTo(blank(), { withWindow: true }))) return;
  const { items } = editedOf(normalizeEffect(set));
  const { trigger } = set;
  changeEffect({ name: nameIn(set), items, ...(trigger?.type && { trigger }) });
  selectedItem.value = items[0]?.key ?? null;
  void fitAll();
  say(
    trigger?.type
      ? 'セットの中身ときっかけを入れました（自動で保存されます）。'
      : 'セットの中身を入れました。きっかけ（ギフトなど）を選んでください（自動で保存されます）。',
  );
}

/** Its first word is a picture, where something follows it. */
function nameIn({ name }: ReadySet): string {
  const bare = name.replace(/（仮）$/, '').trim();
  return bare.replace(/^\S+\s+(?=\S)/, '');
}
