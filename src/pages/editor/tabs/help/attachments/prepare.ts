import { ATT_TOTAL_MB, isPhoto, isVideo, MB, roomForVideo } from './limits.ts';
import { attShrinkImage } from './shrink-photo.ts';
import { attShrinkVideo } from './shrink-video.ts';

/** Something is too large to be sent. The message says what, and `detail` is for the operators. */
export class TooLarge extends Error {
  readonly detail: string;
  constructor(message: string, detail = message) {
    super(message);
    this.detail = detail;
  }
}

const ALL_TOO_LARGE = `写真・動画は全部で ${ATT_TOTAL_MB}MB までです`;

/** Makes photos and videos as small as they must be. Fails with words for the streamer. `onProgress` gets a sentence. */
export async function attPrepare(
  files: readonly File[],
  maxMb: number,
  onProgress: (text: string) => void,
): Promise<File[]> {
  const prepared = new Map<File, File>();
  let used = 0;
  const take = (file: File, small: File) => {
    if (small.size > maxMb * MB) throw new TooLarge(`1つ ${maxMb}MB までです（${file.name}）`);
    prepared.set(file, small);
    used += small.size;
  };

  const videos = files.filter(isVideo);
  for (const file of files) if (!isVideo(file)) take(file, isPhoto(file) ? await attShrinkImage(file) : file);
  // The videos share the room that the other files have left.
  for (const [index, file] of videos.entries()) {
    const room = roomForVideo(used, videos.length - index);
    if (!room) throw new TooLarge(ALL_TOO_LARGE);
    const which = videos.length > 1 ? `（${index + 1}/${videos.length}）` : '';
    const onPercent = (percent: number) => onProgress(`動画を準備しています… ${percent}%${which}`);
    onPercent(0);
    take(file, await attShrinkVideo(file, { room, maxMb, onPercent }));
  }
  if (used > ATT_TOTAL_MB * MB) {
    throw new TooLarge(ALL_TOO_LARGE, `全部で ${(used / MB).toFixed(1)}MB（${ATT_TOTAL_MB}MB まで）`);
  }
  return files.map((file) => prepared.get(file) ?? file);
}

/** As the chat service takes them. */
export function attRead(files: readonly File[]): Promise<{ fileName: string; dataBase64: string }[]> {
  return Promise.all(
    files.map(async (file) => {
      const address = await new Promise<string>((resolve, reject) => {
        const reader = new FileReader();
        reader.onload = () => resolve(String(reader.result));
        reader.onerror = () => reject(new Error(`ファイルを読めませんでした（${file.name}）`));
        reader.readAsDataURL(file);
      });
      return { fileName: file.name || 'file', dataBase64: address.slice(address.indexOf(',') + 1) };
    }),
  );
}
