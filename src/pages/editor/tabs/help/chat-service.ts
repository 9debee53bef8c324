import { type ReadonlySignal, signal } from '@preact/signals';
import { each, listOf, maybe, number, recordOf, shaped, text, yesOrNo } from '../../../../rules/shape.ts';
import { place } from '../../frame/place.ts';
import { type Answer, ask } from '../../saving/request.ts';
import { JA_VIEWER } from '../../ui/index.ts';
import type { ChatMessage, SentFile, SiteMessage } from './conversation.ts';
import { keepVisitor, twVisitor } from './visitor.ts';

/**
 * The outside service in which the operators answer. The page asks it itself, at the address that the member site hands
 * over, so that its limits count for each streamer alone.
 */
export interface MurlaneAccess {
  base: string;
  /** Which inbox of the service it is. */
  site: string;
  /** By it the service knows the streamer. It grows old. */
  identity?: string;
  /** The last message of the operators that was marked read. */
  seen?: number;
  /** The largest file that it takes. */
  maxMb?: number;
}

export interface SiteInbox {
  messages?: readonly SiteMessage[];
  signedIn?: boolean;
  unread?: number;
  optout?: boolean;
  murlane?: Partial<MurlaneAccess>;
}

/** Notices of Japanese agencies are of no use to anybody else, and not for apps that a store has looked through. */
export const MSG_HIDE_AGENCY = () => !JA_VIEWER() || place.inPhoneApp || place.inStoreApp;

const FILES = maybe(listOf(recordOf<SentFile>(each(text, 'url', 'name', 'kind'))));
const SITE_MESSAGE = recordOf<SiteMessage>({
  id: number,
  ...each(text, 'sender', 'kind', 'body', 'at'),
  ref: maybe(text),
  refText: maybe(recordOf<NonNullable<SiteMessage['refText']>>(each(text, 'label', 'text'))),
  files: FILES,
  read: yesOrNo,
});
const CHAT_MESSAGE = recordOf<ChatMessage>({ id: number, ...each(text, 'from', 'text', 'at'), files: FILES });

const READING_LIMIT_MS = 15_000;
const TEXT_LIMIT_MS = 30_000;
/** 18 MB take their time on a slow line. */
const FILES_LIMIT_MS = 300_000;

const known = signal<MurlaneAccess | null>(null);
/** Null where the member site names no such service. */
export const chatAccess: ReadonlySignal<MurlaneAccess | null> = known;
/** A guest has no inbox at the member site. */
export const isUnanswerable = () => place.isGuest && !known.value;
let sessionToken = '';

/** The member site's half of the conversation, and the way to the other one. */
export async function readSiteInbox(): Promise<Answer<SiteInbox>> {
  const answer = await ask<SiteInbox>('GET', `/api/web/messages${MSG_HIDE_AGENCY() ? '?store=1' : ''}`);
  if (!answer.ok) return answer;
  return { ...answer, data: { ...answer.data, messages: shaped(listOf(SITE_MESSAGE), answer.data.messages) } };
}

export function takeAccess({ murlane }: SiteInbox): MurlaneAccess | null {
  const { base, site } = murlane ?? {};
  known.value = base && site ? { ...murlane, base, site } : null;
  return known.value;
}

/** Null when it can't be read. */
export async function readThread({ base, site, identity = '' }: MurlaneAccess): Promise<readonly ChatMessage[] | null> {
  const visitor = twVisitor();
  // To ask would begin a conversation.
  if (!identity && !visitor) return [];
  const query = new URLSearchParams({ site, identity, session: sessionToken, visitor });
  const { ok, data } = await askChat(`${base}/w/thread?${query}`, READING_LIMIT_MS);
  if (!ok) return null;
  return shaped(listOf(CHAT_MESSAGE), data.messages);
}

interface Message {
  text: string;
  /** Only the operators see it. */
  contextText?: string;
  files?: readonly { fileName: string; dataBase64: string }[];
}

/** `isAnswered`: it was the service that refused, in its own words. */
type Sent = { ok: true } | { ok: false; isAnswered: boolean; message: string };

export async function twSend(message: Message, isSecondTry = false): Promise<Sent> {
  const access = known.value;
  if (!access) return { ok: false, isAnswered: false, message: '' };
  const limitMs = message.files ? FILES_LIMIT_MS : TEXT_LIMIT_MS;
  const { ok, status, data } = await askChat(`${access.base}/w/message`, limitMs, {
    ...identityOf(access),
    ...message,
  });
  if (ok) return { ok };
  if (status === 401 && !isSecondTry && access.identity && (await twRenew())) return twSend(message, true);
  const tooLarge = status === 413 ? '写真・動画が大きすぎて送れませんでした' : '';
  return { ok, isAnswered: status > 0, message: typeof data.error === 'string' ? data.error : tooLarge };
}

/** A new identity in place of one that has grown old. */
async function twRenew(): Promise<boolean> {
  const answer = await readSiteInbox();
  const { base, site } = (answer.ok && answer.data.murlane) || {};
  if (!answer.ok || !base || !site) return false;
  takeAccess(answer.data);
  sessionToken = '';
  return true;
}

/** Tells the operators that something was attached which they don't have. */
export function twAttachFail(files: readonly File[], reason: 'too_big' | 'send_failed', detail: string): void {
  const access = known.value;
  if (!access || files.length === 0) return;
  const lost = files.slice(0, 4).map(({ name, size }) => ({ name, size }));
  const body = { ...identityOf(access), files: lost, reason, detail: detail.slice(0, 200) };
  void askChat(`${access.base}/w/attach-fail`, READING_LIMIT_MS, body).then(({ ok, status }) => {
    if (!ok) console.warn('[inbox] 届かなかった記録を残せませんでした', status || '応答なし');
  });
}

function identityOf({ site, identity = '' }: MurlaneAccess) {
  return { siteId: site, identityToken: identity, sessionToken, visitorToken: twVisitor() };
}

/** `status` is 0 when no answer came. */
async function askChat(address: string, limitMs: number, body?: object) {
  try {
    const response = await fetch(address, {
      headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }) },
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(limitMs),
    });
    const data = ((await response.json().catch(() => null)) ?? {}) as Readonly<Record<string, unknown>>;
    const ok = response.ok && data.ok === true;
    if (ok && typeof data.sessionToken === 'string' && data.sessionToken) sessionToken = data.sessionToken;
    if (ok) keepVisitor(data.visitorToken);
    return { ok, status: response.status, data };
  } catch {
    return { ok: false, status: 0, data: {} as Readonly<Record<string, unknown>> };
  }
}
