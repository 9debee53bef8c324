/** Sends a work to the store, the large files in pieces. */
import { numberOr } from '../../../../../rules/values.ts';
import { type Answer, hasNoAnswer, type RequestOptions } from '../../../saving/request.ts';

/** What is sent is fixed from the beginning, whatever is typed or chosen meanwhile. */
interface UploadParts {
  start: object;
  photos: readonly Blob[];
  zip: Blob;
  video: Blob | null;
  /** Whether the site has the work by now. */
  isThere(): Promise<boolean>;
}

type Said = Readonly<{
  id?: number | string;
  chunk?: unknown;
  received?: unknown;
  status?: string;
  ng?: readonly string[];
}>;
type Send = (method: 'POST' | 'PUT', path: string, options?: RequestOptions) => Promise<Answer<Said>>;

interface UploadNews {
  text: string;
  /** From 0 to 100. */
  percent: number;
}

interface UploadResult {
  isTaken: boolean;
  text: string;
}

/** The site takes bytes of any file alike. */
const BYTES = 'application/octet-stream';
/** A piece of 20 MB over a slow line. The local server gives up a little earlier, and says so. */
const PIECE_LIMIT_MS = 310_000;
/** How often in a row the site may say that it stands elsewhere. */
const MOST_CONFLICTS = 5;

class Stopped extends Error {}

/** Whatever fails on the way, the site hears it once: an unfinished work would keep the next ones from being taken. */
export async function uploadWork(
  { start, photos, zip, video, isThere }: UploadParts,
  send: Send,
  say: (news: UploadNews) => void,
): Promise<UploadResult> {
  let path = '';
  try {
    say({ text: 'アップロードの準備をしています…', percent: 0 });
    const started = await send('POST', 'upload/start', { body: start });
    const { id } = started.data as Said;
    const chunk = numberOr(started.data.chunk, 0);
    if (started.ok && id !== undefined) path = `upload/${encodeURIComponent(id)}`;
    if (!path || !(chunk > 0)) throw stopped(started, 'アップロードできませんでした');

    for (const [index, photo] of photos.entries()) {
      const place = index === 0 ? 'thumb' : `photo/${index + 1}`;
      const answer = await send('PUT', `${path}/${place}`, { body: bytesOf(photo), limitMs: PIECE_LIMIT_MS });
      if (!answer.ok)
        throw (await goneSince(photo)) ?? stopped(answer, '写真を送れませんでした', `（${index + 1}枚目）`);
    }

    const total = zip.size + (video?.size ?? 0);
    const tell = (sent: number) => {
      const percent = Math.round((sent / total) * 100);
      say({ text: `送っています… ${percent}%`, percent });
    };
    await sendPieces(zip, `${path}/zip`, chunk, send, tell);
    if (video) await sendPieces(video, `${path}/video`, chunk, send, (sent) => tell(zip.size + sent));

    say({ text: '中身を確かめています…', percent: 100 });
    const finished = await send('POST', `${path}/finish`, { limitMs: PIECE_LIMIT_MS });
    // Handed in once more, the work would stand there twice.
    const isTaken = finished.ok || (hasNoAnswer(finished.status) && (await isThere()));
    if (!isTaken) throw stopped(finished, '確かめられませんでした');
    const { status, ng = [] } = finished.data as Said;
    if (status === 'ng') return { isTaken: false, text: `自動の検査で止まりました：${ng.join(' / ')}` };
    return {
      isTaken: true,
      text: '受け付けました。Plumivo が確かめてからストアに並びます（進み具合は右の「出した作品」に出ます）。',
    };
  } catch (error) {
    if (path) void send('POST', `${path}/cancel`);
    if (error instanceof Stopped) return { isTaken: false, text: error.message };
    throw error;
  }
}

async function sendPieces(file: Blob, path: string, chunk: number, send: Send, tell: (sent: number) => void) {
  let offset = 0;
  let furthest = 0;
  let conflicts = 0;
  while (offset < file.size) {
    const body = bytesOf(file, offset, offset + chunk);
    const answer = await send('PUT', `${path}?from=${offset}`, { body, limitMs: PIECE_LIMIT_MS });
    const received = numberOr(answer.data.received, -1);
    const isConflict = answer.status === 409 && received >= 0 && ++conflicts <= MOST_CONFLICTS;
    // A site that takes a piece and stands where it stood would get the same one for ever.
    if (!isConflict && !(answer.ok && received > offset)) {
      throw (await goneSince(file)) ?? stopped(answer, '途中で止まりました。もう一度押してください');
    }
    offset = received;
    // Nor does it help to fall back again and again.
    if (offset > furthest) conflicts = isConflict ? conflicts : 0;
    furthest = Math.max(furthest, offset);
    tell(Math.min(offset, file.size));
  }
}

function bytesOf(file: Blob, from = 0, to = file.size): Blob {
  return file.slice(from, to, BYTES);
}

/**
 * The browser no longer gives out a file that was written anew since it was chosen. Each try looks as if the line had
 * broken off.
 */
async function goneSince(file: Blob): Promise<Stopped | null> {
  try {
    await file.slice(0, 1).arrayBuffer();
    return null;
  } catch {
    const name = file instanceof File ? `「${file.name}」` : 'ファイル';
    return new Stopped(`${name}は選んだあとで書き換えられています。もう一度選んでください`);
  }
}

function stopped({ ok, status, message }: Answer<Said>, text: string, place = ''): Stopped {
  const isLost = !ok && status === 0;
  return new Stopped(isLost ? '通信が切れました。もう一度押してください' : `${message || text}${place}`);
}
