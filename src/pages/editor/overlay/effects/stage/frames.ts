import type { ExtraFrame } from '../../../../overlays/my-screen/index.ts';
import { pageText } from '../../../ui/index.ts';
import { type EditedEffect, type EffectItem, FULL, type StoredEffect, type StoredItem } from '../records/effect.ts';
import { mediumOf } from '../records/words.ts';
import { hasFrame } from './fit.ts';

interface Shown {
  effects: readonly StoredEffect[];
  /** The one that is edited, as the streamer sees it. */
  opened: { id: number | null; effect: EditedEffect } | null;
  colourOf(id: number | null): string;
}

/** The frames of all effects on the screen, the frontmost first. Only those of the open one can be moved. */
export function framesOf({ effects, opened, colourOf }: Shown): ExtraFrame[] {
  const own = opened
    ? opened.effect.items.flatMap((item, place): ExtraFrame[] => {
        if (!hasFrame(item)) return [];
        const label = `${place + 1}. ${pageText(item.kind === 'video' ? '動画' : '画像')}`;
        const img = item.kind === 'image' ? item.url : null;
        return [{ ...frameOf(item), id: item.key, label, color: colourOf(opened.id), locked: item.locked, img }];
      })
    : [];
  const frames = effects.flatMap(({ id, name, enabled, items }) => {
    if (id === opened?.id) return own;
    if (!enabled) return [];
    return items.flatMap((item, place): ExtraFrame[] => {
      if (!hasFrame(item) || !mediumOf(item)) return [];
      const frame = frameOf(item);
      const label = `別の演出「${name}」${frame.back ? '（部品より後ろ）' : ''}`;
      return [{ ...frame, id: `o${id}_${place}`, label, color: colourOf(id), other: true, pick: true }];
    });
  });
  // One that isn't on the list yet will be the last.
  return effects.some(({ id }) => id === opened?.id) ? frames : [...frames, ...own];
}

/** Which one of those that my screen plays: captchas are posed elsewhere. -1 for a frame of another effect. */
export function placeOnScreen(items: readonly EffectItem[], key: ExtraFrame['id']): number {
  return items.filter(({ kind }) => kind !== 'captcha').findIndex((item) => item.key === key);
}

function frameOf(item: StoredItem) {
  const { x, y, w, h } = item.rect ?? FULL;
  return { x, y, w, h, back: item.layer === 'back', thumb: thumbOf(item) };
}

/** A faint sample of what will be there. Of a video before a green ground only the green would be seen. */
function thumbOf(item: StoredItem): ExtraFrame['thumb'] {
  const src = mediumOf(item);
  if (!src || (item.kind !== 'image' && (item.kind !== 'video' || item.bg === 'green'))) return null;
  return { kind: item.kind, src };
}
