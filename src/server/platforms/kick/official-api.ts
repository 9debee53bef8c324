/**
 * Kick's official API, for one purpose: that Kick tells of follows. It does so by calling a public address, so the
 * member site runs this and hands each follow on. `KICK_CLIENT_ID` and `KICK_CLIENT_SECRET` are in its environment.
 */

import { askWeb, HttpRefusal } from '../../../common/ask-web.ts';
import { textOf } from '../../../rules/text.ts';
import { asList, asRecord, numberOr } from '../../../rules/values.ts';
import { parsed } from '../parsed.ts';
import { normalizeSlug, slugOf } from './channel.ts';
import { KickError } from './failure.ts';

type Row = Readonly<Record<string, unknown>>;

interface Answer {
  ok: boolean;
  /** 200 for all that is `ok`. */
  status: number;
  body: unknown;
}

const API = 'https://api.kick.com/public/v1';
const TOKEN_URL = 'https://id.kick.com/oauth/token';
const DAY_SEC = 86_400;
const MIN_TOKEN_MS = 60_000;
const FOLLOW = 'channel.followed';

let token = { value: '', until: 0 };

export function hasCredentials(): boolean {
  return Boolean(process.env.KICK_CLIENT_ID && process.env.KICK_CLIENT_SECRET);
}

/** Asks for a new one a day before the last one ends. */
export async function appToken(now = Date.now()): Promise<string> {
  if (now < token.until) return token.value;
  const { KICK_CLIENT_ID: client_id, KICK_CLIENT_SECRET: client_secret } = process.env;
  if (!client_id || !client_secret) {
    throw new KickError('KICK_NO_CREDENTIALS', 'Kick の鍵（KICK_CLIENT_ID / KICK_CLIENT_SECRET）が設定されていません');
  }
  const { ok, status, body } = await ask(TOKEN_URL, {
    method: 'POST',
    body: new URLSearchParams({ grant_type: 'client_credentials', client_id, client_secret }),
  });
  const { access_token: value, expires_in } = asRecord(body);
  if (!ok || typeof value !== 'string' || !value) {
    throw new KickError('KICK_TOKEN_FAILED', `Kick のトークンを取れませんでした（HTTP ${status}）`);
  }
  token = { value, until: now + Math.max(MIN_TOKEN_MS, (numberOr(expires_in, 0) - DAY_SEC) * 1000) };
  return value;
}

/** `path`: with its query. Fails without a token or an answer, never because of a refusal. */
export async function apiFetch(path: string, request: RequestInit = {}): Promise<Answer> {
  const authorization = `Bearer ${await appToken()}`;
  return ask(API + path, {
    ...request,
    headers: { authorization, accept: 'application/json', ...request.headers },
  });
}

async function ask(address: string, request: RequestInit): Promise<Answer> {
  try {
    return { ok: true, status: 200, body: parsed(await askWeb(address, request)) };
  } catch (error) {
    if (!(error instanceof HttpRefusal)) throw error;
    return { ok: false, status: error.status, body: parsed(error.text) };
  }
}

export interface Broadcaster {
  /** What the official API knows a channel by. It is none of the channel's rooms. */
  broadcasterUserId: number;
  slug: string;
  isLive: boolean;
}

export async function fetchBroadcaster(input: string): Promise<Broadcaster> {
  const slug = slugOf(input);
  const { ok, status, body } = await apiFetch(`/channels?slug=${slug}`);
  const [found] = listOf(body);
  if (!ok || !found) {
    throw new KickError('KICK_CHANNEL_NOT_FOUND', `Kick のチャンネルを見つけられませんでした（HTTP ${status}）`);
  }
  const stream = asRecord(found.stream);
  return {
    broadcasterUserId: numberOr(found.broadcaster_user_id, 0),
    slug: textOf(found.slug || slug),
    isLive: Boolean(stream.is_live || stream.isLive),
  };
}

/** As Kick gives them, with `id`, `event` and `broadcaster_user_id`. */
export async function listSubscriptions(): Promise<readonly Row[]> {
  const { ok, status, body } = await apiFetch('/events/subscriptions');
  if (!ok) throw new KickError('KICK_LIST_FAILED', `購読の一覧を取れませんでした（HTTP ${status}）`);
  return listOf(body);
}

export async function subscribeFollow(broadcasterUserId: number | string): Promise<readonly Row[]> {
  const { ok, status, body } = await apiFetch('/events/subscriptions', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      broadcaster_user_id: Number(broadcasterUserId),
      method: 'webhook',
      events: [{ name: FOLLOW, version: 1 }],
    }),
  });
  if (!ok) throw new KickError('KICK_SUBSCRIBE_FAILED', `フォローの購読を作れませんでした（HTTP ${status}）`);
  return listOf(body);
}

/** Whether they are gone. */
export async function removeSubscriptions(ids: readonly string[]): Promise<boolean> {
  const query = new URLSearchParams(ids.filter(Boolean).map((id): [string, string] => ['id', id]));
  if (query.size === 0) return true;
  return (await apiFetch(`/events/subscriptions?${query}`, { method: 'DELETE' })).ok;
}

/**
 * Brings the follow subscriptions in line with the channels that are wanted now. To be called again and again: Kick drops
 * a subscription without a word when it couldn't deliver for a day. What fails here, the next time makes good.
 */
export async function reconcileFollowSubscriptions(
  channels: readonly string[],
): Promise<{ added: string[]; removed: number; kept: number }> {
  const wanted = new Set(channels.map(normalizeSlug).filter(Boolean));
  const follows = (await listSubscriptions()).filter(({ event }) => event === FOLLOW);
  const subscribed = new Set(follows.map(broadcasterOf));
  const wantedIds = new Set<string>();
  const added: string[] = [];
  for (const slug of wanted) {
    try {
      const id = String((await fetchBroadcaster(slug)).broadcasterUserId);
      wantedIds.add(id);
      if (subscribed.has(id)) continue;
      await subscribeFollow(id);
      added.push(slug);
    } catch {
      // A channel that is gone, for instance, must not keep the others from their subscriptions.
    }
  }
  const stale = follows.filter((subscription) => !wantedIds.has(broadcasterOf(subscription)));
  const areGone = await removeSubscriptions(stale.map(({ id }) => textOf(id ?? ''))).catch(() => false);
  return { added, removed: areGone ? stale.length : 0, kept: follows.length - stale.length };
}

function broadcasterOf(subscription: Row): string {
  return textOf(subscription.broadcaster_user_id ?? '');
}

function listOf(body: unknown): readonly Row[] {
  return asList(asRecord(body).data).map(asRecord);
}
