import { ymd } from '../../../../../rules/days.ts';
import type { GiftScene, Recording } from '../../../../../rules/editor/viewer-records.ts';
import { hhmm } from '../formats.ts';

const address = (kind: string, recording: string) => `/api/web/clip/${kind}?dir=${encodeURIComponent(recording)}`;

export const videoAddress = (recording: string) => address('video', recording);
export const scenesAddress = (recording: string) => address('seq', recording);

/** A picture from a third into the recording, when the show is under way. */
export function thumbnailAddress({ recording, stats }: Recording): string {
  const minutes = stats?.span_min || 2;
  const second = Math.max(1, Math.min(90, Math.round((minutes * 60) / 3)));
  return `${videoAddress(recording)}#t=${second}`;
}

/** The day, or null when the start can't be read, and the hours as "20:00〜22:40". */
export function clWhen({ started_at, ended_at }: Recording): { day: string | null; hours: string } {
  const [start, end] = [Date.parse(started_at ?? ''), Date.parse(ended_at ?? '')];
  if (Number.isNaN(start)) return { day: null, hours: '' };
  return { day: ymd(new Date(start)), hours: `${hhmm(start)}〜${Number.isNaN(end) ? '' : hhmm(end)}` };
}

/** "1時間05分" */
export function clLen(minutes: number): string {
  const whole = Math.round(minutes);
  return whole < 60 ? `${whole}分` : `${Math.floor(whole / 60)}時間${String(whole % 60).padStart(2, '0')}分`;
}

/** Back to the start of a scene when the streamer has dragged the video away from it. */
const SLACK = 1;

export interface Step {
  /** Of the scene that plays now. Past the last one, playback is over. */
  index: number;
  /** Where the video must go, or null when it may go on. */
  jumpTo: number | null;
}

/** `seconds`: where the video is while scene `index` plays. */
export function nextStep(scenes: readonly GiftScene[], index: number, seconds: number): Step {
  const scene = scenes[index];
  if (!scene || seconds >= scene.end) return { index: index + 1, jumpTo: scenes[index + 1]?.start ?? null };
  return { index, jumpTo: seconds < scene.start - SLACK ? scene.start : null };
}
