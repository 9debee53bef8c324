/** What can be attached. The other side takes 18 MB in all, so that photos and videos are made smaller first. */

export const MB = 1024 * 1024;
export const ATT_MAX = 4;
export const ATT_TOTAL_MB = 18;
/** Of a photo or a video, before it is made smaller. */
const ATT_RAW_MB = 1024;
const VID_TARGET = 15 * MB;
const VID_LONG = 1280;
const VID_MIN_BPS = 300_000;
const VID_MAX_BPS = 2_500_000;
const VID_AUDIO_BPS = 256_000;
/** The rest is the file's own: where each picture lies. */
const VID_SHARE = 0.92;
/** With less room no video is worth it. */
const VID_LEAST = 2 * MB;
/** A video is never exactly as large as it was meant to be. */
const SPARE = 0.97;

export const isPhoto = ({ type }: Blob) => /^image\/(png|jpe?g|webp|hei[cf]|bmp)$/i.test(type);
export const isVideo = ({ type }: Blob) => /^video\//i.test(type);

/** The largest single file, by what the service says that it takes. */
export function attMaxMb(serviceMb: unknown): number {
  return Math.min(Number(serviceMb) || ATT_TOTAL_MB, ATT_TOTAL_MB);
}

interface Choice<One> {
  taken: One[];
  tooLarge: One[];
  tooMany: boolean;
}

/** `there`: how many are attached already. */
export function chooseAttachments<One extends Blob>(files: readonly One[], there: number, maxMb: number): Choice<One> {
  const choice: Choice<One> = { taken: [], tooLarge: [], tooMany: false };
  for (const file of files) {
    const limit = isPhoto(file) || isVideo(file) ? ATT_RAW_MB : maxMb;
    if (there + choice.taken.length >= ATT_MAX) choice.tooMany = true;
    else if (file.size > limit * MB) choice.tooLarge.push(file);
    else choice.taken.push(file);
  }
  return choice;
}

/** For the next of so many videos, after `used` bytes. Null when it is too little. */
export function roomForVideo(used: number, videos: number): number | null {
  const room = Math.min(VID_TARGET, Math.floor((ATT_TOTAL_MB * MB * SPARE - used) / videos));
  return room < VID_LEAST ? null : room;
}

/** Bits per second that fill the room. Null when the video is too long for it. */
export function videoRate(room: number, seconds: number): number | null {
  const rate = Math.floor((room * 8 * VID_SHARE) / seconds) - VID_AUDIO_BPS;
  return rate < VID_MIN_BPS ? null : Math.min(rate, VID_MAX_BPS);
}

export function longestVideoMinutes(room: number): number {
  return Math.max(1, Math.floor((room * 8 * VID_SHARE) / (VID_MIN_BPS + VID_AUDIO_BPS) / 60));
}

/** The side that a large picture is brought down to; the other one follows. */
export function videoSize(width: number, height: number): { width?: number; height?: number } {
  const scale = VID_LONG / Math.max(width, height, 1);
  if (scale >= 1) return {};
  const even = (side: number) => Math.round((side * scale) / 2) * 2;
  return width >= height ? { width: even(width) } : { height: even(height) };
}

/** Without its ending. */
export function attBase(name: string): string {
  return name.replace(/\.[^.]*$/, '') || 'file';
}

/** What stands on the tile of a file without a picture. */
export function endingLabel(name: string): string {
  return (
    name
      .slice(name.lastIndexOf('.') + 1)
      .slice(0, 4)
      .toUpperCase() || 'FILE'
  );
}
