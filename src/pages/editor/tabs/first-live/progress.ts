import { type ReadonlySignal, signal } from '@preact/signals';
import { place } from '../../frame/place.ts';
import { remember, remembered, rememberedList } from '../../saving/browser-storage.ts';
import type { Facts, StepId, Style } from './road.ts';

/** What the streamer has said of the way to the first live. This browser keeps it. */
export type Progress = Pick<Facts, 'onPhone' | 'style' | 'marks'>;

const STYLE = 'qvr-start-style';

/**
 * The phone's way has marks of its own. Earlier versions counted the steps: `former` is their record, and `number` the one
 * for which the steps beside it stand today.
 */
const MARKS = { key: 'qvr-start-steps', former: 'qvr-start-done', number: 3, steps: ['ovpick', 'paste'] };
const PHONE_MARKS = { key: 'qvr-start-steps-m', former: 'qvr-start-done-m', number: 2, steps: ['mpick'] };

const marksOf = (onPhone: boolean) => (onPhone ? PHONE_MARKS : MARKS);

const stored = signal<Progress>({ onPhone: place.onPhone, style: null, marks: [] });
export const progress: ReadonlySignal<Progress> = stored;

export function progressOn(onPhone: boolean): Progress {
  const style = remembered(STYLE);
  return {
    onPhone,
    style: style === 'game' || style === 'overlay' ? style : carriedOver(MARKS) ? 'overlay' : null,
    marks: carriedOver(marksOf(onPhone)) ?? rememberedList(marksOf(onPhone).key).map(String),
  };
}

export function restoreProgress(): void {
  stored.value = progressOn(place.onPhone);
}

export function setStyle(style: Style | null): void {
  change(() => ({ style }));
}

export function mark(id: StepId, isDone: boolean): void {
  change(({ marks }) => {
    const others = marks.filter((one) => one !== id);
    return { marks: isDone ? [...others, id] : others };
  });
}

/** Both are written, for either may come from an earlier version, whose record counts only while these are missing. */
function change(fieldsOf: (progress: Progress) => Partial<Progress>) {
  const { key } = marksOf(place.onPhone);
  // Another window may have gone on since.
  if (remembered(key) !== null) restoreProgress();
  const next = { ...stored.peek(), ...fieldsOf(stored.peek()) };
  stored.value = next;
  remember(STYLE, next.style);
  remember(key, JSON.stringify(next.marks));
}

function carriedOver({ key, former, number, steps }: typeof MARKS): readonly string[] | null {
  return remembered(key) === null && rememberedList(former).includes(number) ? steps : null;
}
