import { remember, remembered } from '../../saving/browser-storage.ts';

/** A guest of the member site has no account: the chat service knows this browser, and what was read in it stays here. */

const TOKEN = 'qvrInqVisitor';
const SEEN = 'qvrInqSeen';

/** Empty for whoever has never written. */
export const twVisitor = () => remembered(TOKEN) ?? '';

export function keepVisitor(token: unknown): void {
  if (typeof token === 'string' && token) remember(TOKEN, token);
}

/** The last message of the operators that the guest has read. */
export function seenByGuest(): number {
  const [, token, id] = /^(.*):(\d+)$/.exec(remembered(SEEN) ?? '') ?? [];
  return token === twVisitor() ? Number(id) : 0;
}

export function noteSeenByGuest(id: number): void {
  if (twVisitor() && id > seenByGuest()) remember(SEEN, `${twVisitor()}:${id}`);
}
