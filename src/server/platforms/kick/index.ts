import { textOf } from '../../../rules/text.ts';
import { asRecord } from '../../../rules/values.ts';
import { connectionOver, type ReaderConnection } from '../reader-connection.ts';
import type { KickReaderOptions } from './pusher-reader.ts';
import { createReader, DEFAULT_READER } from './readers.ts';

export interface KickConnection extends ReaderConnection {
  injectFollow(who: unknown): boolean;
}

export function createKickConnection(
  slug: string,
  { reader = DEFAULT_READER, ...options }: KickReaderOptions & { reader?: string },
): KickConnection {
  const connection = connectionOver('kick-adapter', (callbacks) => createReader(reader, slug, options, callbacks));
  return {
    ...connection,
    injectFollow(who) {
      const { id, handle, nickname, avatarUrl } = asRecord(who);
      if (!handle) return false;
      const text = (value: unknown) => textOf(value || '');
      connection.pass({
        kind: 'follow',
        who: { id: text(id), handle: text(handle), nickname: text(nickname), avatarUrl: text(avatarUrl) },
      });
      return true;
    },
  };
}
