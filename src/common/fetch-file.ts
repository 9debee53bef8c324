import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { asList, asRecord } from '../rules/values.ts';
import { askWeb, fetchWeb, HttpRefusal, requestError } from './ask-web.ts';
import { FOREIGN } from './error-text.ts';

/** A slow line may take its time, but a dead one must not hold up the set for ever. */
const SILENCE_LIMIT_MS = 60_000;

export interface FileOrder {
  headers: Record<string, string>;
  signal?: AbortSignal;
  /** In hexadecimal digits. Without them the file counts as it comes. */
  checksum?: { kind: 'sha256' | 'sha512'; digits: unknown };
  /** Takes whole percents, each once, when the length is known. */
  progress?(percent: number): void;
  /** So long no data may come. */
  silenceLimitMs?: number;
  /** So long the first may take; without it, as long as any. */
  answerLimitMs?: number;
}

/** Fetches a file onto the disk as it arrives. After a failure a part of it may lie there. */
export async function fetchFile(address: string, path: string, order: FileOrder): Promise<void> {
  const { headers, signal, checksum, progress, silenceLimitMs = SILENCE_LIMIT_MS, answerLimitMs } = order;
  const giveUp = new AbortController();
  const endAfter = (ms: number, reason: string) => setTimeout(() => giveUp.abort(new Error(reason)), ms);
  const silence = endAfter(silenceLimitMs, `ダウンロードが止まりました（${silenceLimitMs / 1000}秒データが来ません）`);
  const noAnswer =
    answerLimitMs && endAfter(answerLimitMs, `ダウンロード先から${answerLimitMs / 1000}秒返事が来ませんでした`);
  const hash = checksum && createHash(checksum.kind);
  try {
    const response = await fetchWeb(address, {
      headers,
      signal: signal ? AbortSignal.any([signal, giveUp.signal]) : giveUp.signal,
    });
    if (!response.ok || !response.body) throw new HttpRefusal(response.status, '');

    const length = Number(response.headers.get('content-length'));
    let received = 0;
    let told = 0;
    async function* watch(body: AsyncIterable<Uint8Array>) {
      for await (const piece of body) {
        silence.refresh();
        clearTimeout(noAnswer);
        hash?.update(piece);
        received += piece.length;
        const percent = length ? Math.round((received / length) * 100) : 0;
        if (percent > told) progress?.(percent);
        told = percent;
        yield piece;
      }
    }
    const file = createWriteStream(path, { flush: true });
    const isClosed = new Promise<void>((resolve) => file.once('close', resolve));
    // One that breaks off early could else appear only after the caller has removed it.
    await pipeline(response.body, watch, file).finally(() => isClosed);
    const digits = checksum?.digits;
    if (typeof digits === 'string' && digits && digits.toLowerCase() !== hash?.digest('hex')) {
      throw new Error('ダウンロードしたファイルを確かめられませんでした。もう一度お試しください');
    }
  } catch (error) {
    throw requestError(error);
  } finally {
    clearTimeout(silence);
    clearTimeout(noAnswer);
    // An answer that wasn't read to its end would keep its connection.
    giveUp.abort();
  }
}

/** The records of a service's list. Of an answer in another form there are none. */
export async function fetchList(address: string, userAgent: string, signal: AbortSignal) {
  const text = await askWeb(address, { headers: { 'user-agent': userAgent }, signal });
  try {
    return asList(JSON.parse(text)).map(asRecord);
  } catch {
    // A page, of a Wi-Fi where one has to sign in or of a company's filter.
    throw new Error(FOREIGN);
  }
}
