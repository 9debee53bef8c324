/** Takes the files of a work into its form, and refuses what the member site wouldn't take. */
import { signal } from '@preact/signals';
import { mine } from '../store-list.ts';
import { complain, enter, isUploading, say, workForm } from './form.ts';
import { MOST_PHOTOS, PHOTO_TYPES, type Photo, shapeFault, shrinkPhoto } from './photos.ts';

const LONGEST_SEC = 180;
const TOLERANCE_SEC = 1;

/** How many choices of files are still being looked at. An upload would leave them behind. */
export const filesComing = signal(0);
let photosTaken: Promise<unknown> = Promise.resolve();

async function whileLooking(look: () => Promise<unknown>): Promise<void> {
  filesComing.value++;
  try {
    await look();
  } finally {
    filesComing.value--;
  }
}

/** One photo after another, also of two quick choices: each must fit the first, and the order is the one chosen. */
export function addPhotos(files: readonly File[]): Promise<void> {
  return whileLooking(() => {
    photosTaken = photosTaken.catch(() => {}).then(() => takePhotos(files));
    return photosTaken;
  });
}

async function takePhotos(files: readonly File[]) {
  if (files.length === 0 || isUploading.peek()) return;
  say(null);
  const pictures = files.filter(({ type }) => PHOTO_TYPES.includes(type));
  if (pictures.length < files.length) complain('写真は PNG・JPEG・WebP にしてください');
  const { fix } = workForm.peek();
  for (const file of pictures) {
    if (workForm.peek().photos.length >= MOST_PHOTOS) return complain('写真は 5 枚までです');
    const photo = await preparePhoto(file);
    // Meanwhile the form may have become that of another work.
    if (workForm.peek().fix !== fix) return;
    if (typeof photo === 'string') complain(`${photo}：${file.name}`);
    else enter({ photos: [...workForm.peek().photos, photo] });
  }
}

/** Gives the photo as it is sent, or the text that says what is wrong with it. */
async function preparePhoto(file: File): Promise<Photo | string> {
  const image = await createImageBitmap(file).catch(() => null);
  if (!image) return '写真が読めません';
  try {
    const { width, height } = image;
    const fault = shapeFault(image, workForm.peek().photos[0]);
    if (fault) return fault;
    const small = await shrinkPhoto(image, file, mine.peek()?.limits?.thumb);
    if (!small) return '写真を小さくできませんでした';
    return { file: small, preview: URL.createObjectURL(small), width, height };
  } finally {
    image.close();
  }
}

export function removePhoto(photo: Photo): void {
  URL.revokeObjectURL(photo.preview);
  enter({ photos: workForm.peek().photos.filter((one) => one !== photo) });
}

export function setZip(file: File | undefined): void {
  if (!file) return;
  enter({ zip: file });
  say(null);
}

let newestVideo: File | null = null;

export async function setVideo(file: File | undefined): Promise<void> {
  if (!file) return;
  const { video: limit } = mine.peek()?.limits ?? {};
  if (!/\.mp4$/i.test(file.name) && file.type !== 'video/mp4') return complain('動画は mp4 にしてください');
  if (limit && file.size > limit) return complain('動画は 500MB までです');
  const { fix } = workForm.peek();
  newestVideo = file;
  await whileLooking(async () => {
    const seconds = await lengthOf(file);
    if (workForm.peek().fix !== fix || newestVideo !== file) return;
    if (!seconds) complain('動画を読めませんでした。mp4 を書き出し直してください');
    else if (seconds > LONGEST_SEC + TOLERANCE_SEC) complain(`動画は3分までです（いまは ${clock(seconds)}）`);
    else {
      enter({ video: { file, seconds } });
      say(null);
    }
  });
}

const LOOK_LIMIT_MS = 15_000;

/** In seconds. Null for what can't be played. */
function lengthOf(file: File): Promise<number | null> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(file);
  return new Promise<number | null>((resolve) => {
    video.addEventListener('loadedmetadata', () => resolve(Number.isFinite(video.duration) ? video.duration : null));
    video.addEventListener('error', () => resolve(null));
    setTimeout(resolve, LOOK_LIMIT_MS, null);
    video.preload = 'metadata';
    video.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

/** "3:05" */
export function clock(seconds: number): string {
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** Rounded up: a file just above a limit doesn't look as if it were within. */
export function sizeText(bytes: number): string {
  return `${Math.ceil((bytes / 1_048_576) * 10) / 10}MB`;
}
