import { type ReadonlySignal, signal } from '@preact/signals';
import { remember, remembered } from '../../saving/browser-storage.ts';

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

const soundNews = () => ({ type: 'qvr-preview-sound', on: sound.peek() });
const autoNews = () => ({ type: 'qvr-preview-auto', on: auto.peek() });

export function pvSoundToggle(): void {
  sound.value = !sound.peek();
  remember(SOUND, sound.peek() ? null : 'off');
  for (const frame of framesIn(window)) {
    frame.postMessage(soundNews(), '*');
    muteMedia(frame);
  }
}

export function pvAutoToggle(): void {
  auto.value = !auto.peek();
  remember(AUTO, auto.peek() ? null : 'off');
  for (const frame of framesIn(window)) frame.postMessage(autoNews(), '*');
}

export function followFrames(): void {
  const tell = ({ target }: Event) => {
    if (!(target instanceof HTMLIFrameElement)) return;
    if (!sound.peek()) target.contentWindow?.postMessage(soundNews(), '*');
    if (!auto.peek()) target.contentWindow?.postMessage(autoNews(), '*');
  };
  document.addEventListener('load', tell, true);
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
    // From another origin. It has been told.
  }
}
