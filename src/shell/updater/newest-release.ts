import { createPublicKey, verify } from 'node:crypto';
import { askWeb } from '../../common/ask-web.ts';
import { type Release, readRelease } from '../../common/site-programs.ts';
import { textOf } from '../../rules/text.ts';
import { asRecord } from '../../rules/values.ts';
import { reachOnAnyLine } from '../any-line.ts';
import type { InstalledCopy } from './versions.ts';

// Once, and not before the window is there: the shell asks the web for nothing else.
reachOnAnyLine();

/**
 * The newest version as the feed tells it: a record {`release`, `signature`}, where `release` is the JSON text that was
 * signed. It holds the digest of the archive, so the one signature vouches for all that will run.
 */
export async function newestRelease({ feed, key }: InstalledCopy): Promise<Release> {
  const { release, signature } = asRecord(JSON.parse(await askWeb(feed)));
  const text = textOf(release ?? '');
  const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  if (!verify(null, Buffer.from(text), publicKey, Buffer.from(textOf(signature ?? ''), 'base64'))) {
    throw new Error('配布元の署名が正しくありません');
  }
  return readRelease(JSON.parse(text));
}
