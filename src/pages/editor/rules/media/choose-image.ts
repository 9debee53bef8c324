import { place } from '../../frame/place.ts';
import { type Answer, ask } from '../../saving/request.ts';
import { createPicker, pcToast } from '../../ui/index.ts';
import type { StockImage } from './images.ts';
import { uploadImage } from './upload.ts';

export interface ImageWish {
  /** A game's own pictures. They stand first, and only there. */
  ofGame?: { name: string; images: readonly StockImage[] };
  /** The game of the set that the picture is for. Absent: of the one that is open in the editor. */
  game?: string | null;
}

export const imagePicker = createPicker<StockImage, ImageWish>();

/** Lets the streamer choose one of the published pictures. Null when the window is closed. */
export function chooseImage(wish: ImageWish = {}): Promise<StockImage | null> {
  return imagePicker.choose(wish);
}

/** Stored by the member site, under the name of its content. */
const STORED = /^\/oi\/[0-9a-f]{64}\.[0-9a-z]+$/;

/** Gives the address under which a published picture can be saved. */
export async function keepImage({ key, url = '' }: { key: string; url?: string }): Promise<Answer<string>> {
  if (STORED.test(url)) return { ok: true, status: 200, data: url, message: '' };
  const answer = await ask<{ url?: string }>('POST', '/api/web/ingest-image', { body: { key } });
  if (!answer.ok) return answer;
  // At the member site a rule keeps only what lies there.
  const isKept = place.inProgram || answer.data.url?.startsWith('/oi/');
  return answer.data.url && isKept ? { ...answer, data: answer.data.url } : { ...answer, ok: false, data: {} };
}

/** Gives the address of a published picture too, and tells the streamer when it can't be had. That is null. */
export async function ingestImage(image: StockImage): Promise<string | null> {
  const answer = await keepImage(image);
  if (answer.ok) return answer.data;
  pcToast(`画像を取り込めませんでした${answer.status ? '' : '（通信エラー）'}。画像は付いていません`);
  return null;
}

/** Stores a picture of the streamer's own, and gives its address. A failure has been told by then, and is null. */
export async function bringImage(file: File): Promise<string | null> {
  const answer = await uploadImage(file);
  if (answer.ok) return answer.data;
  pcToast(answer.message || '画像をアップロードできませんでした');
  return null;
}
