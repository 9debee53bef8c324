import { gunzipSync, gzipSync } from 'node:zlib';
import { httpError } from '../../lib/http-error.ts';

/**
 * The text that a streamer copies and pastes: a prefix with the format's version, and a JSON document, packed. The member
 * site reads and writes the same text.
 */
export const SHARE_CODE_PREFIX = 'QVR2.';

const LONGEST_CODE = 2 ** 21;
/** A small code can unpack to gigabytes. */
const LARGEST_DOCUMENT = 2 ** 24;

export function packDocument(document: object): string {
  return SHARE_CODE_PREFIX + gzipSync(JSON.stringify(document)).toString('base64url');
}

/** The document's JSON. Throws for a code that is damaged or too large. */
function unpackCode(code: string): string {
  const packed = Buffer.from(code.slice(SHARE_CODE_PREFIX.length), 'base64url');
  return gunzipSync(packed, { maxOutputLength: LARGEST_DOCUMENT }).toString();
}

/** What somebody has pasted, as a document. Says to the streamer why it is none. */
export function readDocument(pasted: unknown): Readonly<Record<string, unknown>> {
  const code = typeof pasted === 'string' ? pasted.trim() : '';
  if (!code) throw httpError(400, '共有コードが空です');
  if (code.length > LONGEST_CODE) throw httpError(400, '共有コードが長すぎます');
  if (!code.startsWith(SHARE_CODE_PREFIX)) {
    const isOtherVersion = /^QVR\d+\./.test(code);
    throw httpError(
      400,
      isOtherVersion ? '別バージョンのコードは取り込めません' : '共有コードの形式が正しくありません',
    );
  }
  const json = attempt(() => unpackCode(code), '共有コードが壊れています（解凍できません）');
  const document = attempt(() => {
    const read = JSON.parse(json);
    JSON.stringify(read); // A rule that is nested too deeply can be read, but not be stored.
    return read;
  }, '共有コードが壊れています（データを読み取れません）');
  if (document?.v !== 2) throw httpError(400, '共有コードのバージョンが対応していません');
  return document;
}

function attempt<Result>(step: () => Result, refusal: string): Result {
  try {
    return step();
  } catch {
    throw httpError(400, refusal);
  }
}
