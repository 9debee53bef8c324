import { signal } from '@preact/signals';
import { shaped } from '../../../../../rules/shape.ts';
import { ask } from '../../../saving/request.ts';
import { addNotice } from '../../../ui/index.ts';
import { SCENES } from '../shapes.ts';
import { nextStep, scenesAddress, videoAddress } from './recording-facts.ts';

/** Plays a recording in its thumbnail, from gift scene to gift scene. Never two at a time. */

interface Playback {
  recording: string;
  video: HTMLVideoElement;
  /** The address to return to, so that the browser stops fetching the whole video. */
  thumbnail: string;
  follow?: () => void;
}

const UNREAD = '読み込めませんでした。通信を確認してください。';

const now = signal<Playback | null>(null);

export function isPlaying(recording: string): boolean {
  return now.value?.recording === recording;
}

/** A second press on the same one stops it. */
export async function clipPlay({ recording, video, thumbnail }: Omit<Playback, 'follow'>): Promise<void> {
  const wasPlaying = isPlaying(recording);
  clipStop();
  if (wasPlaying) return;

  const playback: Playback = { recording, video, thumbnail };
  now.value = playback;
  // The browser allows sound only within the press. Nothing is to be heard before the first scene is known.
  Object.assign(video, { volume: 0, muted: false, preload: 'auto', src: videoAddress(recording) });
  video.play().catch(() => {});
  const giveUp = () => {
    if (now.value !== playback) return;
    clipStop();
    addNotice(UNREAD);
  };
  video.addEventListener('error', giveUp, { once: true });

  const answer = await ask('GET', scenesAddress(recording));
  if (now.value !== playback) return;
  const hasFailed = !answer.ok && answer.status !== 404;
  const scenes = shaped(SCENES, answer.data.seq).filter(({ start, end }) => end > start);
  const [first] = scenes;
  if (!first) {
    if (hasFailed) return giveUp();
    clipStop();
    addNotice('この配信にはギフトの場面がありません');
    return;
  }

  let playing = 0;
  playback.follow = () => {
    const { index, jumpTo } = nextStep(scenes, playing, video.ended ? Number.POSITIVE_INFINITY : video.currentTime);
    playing = index;
    if (index === scenes.length) clipStop();
    else if (jumpTo !== null) goTo(video, jumpTo);
  };
  goTo(video, first.start);
  video.volume = 1;
  video.addEventListener('timeupdate', playback.follow);
  video.addEventListener('ended', playback.follow);
}

function goTo(video: HTMLVideoElement, seconds: number) {
  const hasEnded = video.ended;
  video.currentTime = seconds;
  if (hasEnded) video.play().catch(() => {});
}

export function clipStop(): void {
  const { value: playback } = now;
  if (!playback) return;
  now.value = null;
  const { video, thumbnail, follow } = playback;
  if (follow) {
    video.removeEventListener('timeupdate', follow);
    video.removeEventListener('ended', follow);
  }
  video.pause();
  Object.assign(video, { muted: true, volume: 1, preload: 'metadata', src: thumbnail });
}
