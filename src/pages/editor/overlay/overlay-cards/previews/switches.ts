import { effect, type ReadonlySignal, signal } from '@preact/signals';
import { place } from '../../../frame/place.ts';
import { shownView, topTab } from '../../../frame/tabs.ts';
import { remember, remembered } from '../../../saving/browser-storage.ts';
import { isDrawn } from '../../../ui/index.ts';
import { openedPane } from '../find/filters.ts';

/**
 * Two switches for all previews of the page, also for those that load later: whether they make sounds, and whether they
 * play by themselves. The stream never hears of them. A preview may come from another origin, which can only be told.
 */
const SOUND = 'qvrPreviewSound';
const AUTO = 'qvrPreviewAuto';
const DEEPEST = 3;

const sound = signal(remembered(SOUND) !== 'off');
const auto = signal(remembered(AUTO) !== 'off');
export const previewSound: ReadonlySignal<boolean> = sound;
export const previewAuto: ReadonlySignal<boolean> = auto;

let isHeld = false;

/** While a finger moves something, the previews rest: they run on the thread that follows it. */
export function holdPreviews(held: boolean): void {
  isHeld = held;
  tellAll();
}

export function togglePreviewSound(): void {
  sound.value = !sound.peek();
  remember(SOUND, sound.peek() ? null : 'off');
  tellAll();
  for (const page of framesIn(window)) muteMedia(page);
}

export function togglePreviewAuto(): void {
  auto.value = !auto.peek();
  remember(AUTO, auto.peek() ? null : 'off');
  tellAll();
}

export function followFrames(): void {
  const tellNew = ({ target }: Event) => target instanceof HTMLIFrameElement && tell(target, true);
  document.addEventListener('load', tellNew, true);
  effect(() => {
    shownView.value;
    openedPane.value;
    // By then the tab is drawn.
    setTimeout(tellAll);
  });
}

function tellAll() {
  for (const frame of document.querySelectorAll('iframe')) tell(frame);
}

/** At home and on the phone there is no switch for it, and nobody would find out where a sound comes from. */
export const previewsSound = () => sound.peek() && topTab.peek()?.name !== 'home' && !place.onPhone;
export const previewsPlay = () => auto.peek() && !isHeld;

/** Behind another tab or pane a preview rests. A new one has asked, or takes both switches to be on. */
function tell(frame: HTMLIFrameElement, isNew = false) {
  const isSeen = isDrawn(frame);
  const news = [
    { type: 'qvr-preview-sound', on: previewsSound() && isSeen },
    { type: 'qvr-preview-auto', on: previewsPlay() && isSeen },
  ].filter(({ on }) => !isNew || !on);
  const { contentWindow: page } = frame;
  for (const hearer of page ? [page, ...framesIn(page, 2)] : []) for (const one of news) hearer.postMessage(one, '*');
}

function framesIn(page: Window, depth = 1): Window[] {
  const frames = Array.from({ length: page.length }, (_, index) => page[index] as Window);
  return depth === DEEPEST ? frames : frames.flatMap((frame) => [frame, ...framesIn(frame, depth + 1)]);
}

/** Only what this switch has muted sounds again: a browser may have refused the rest. */
const muted = new WeakSet<HTMLMediaElement>();

/** What plays already ends at once, and not with the next sound. */
function muteMedia(frame: Window) {
  try {
    for (const media of frame.document.querySelectorAll<HTMLMediaElement>('audio, video')) {
      if (sound.peek() ? !muted.delete(media) : media.muted) continue;
      media.muted = !sound.peek();
      if (media.muted) muted.add(media);
    }
  } catch {
    // A page of another origin can't be reached into. It has had a message instead.
  }
}
