/**
 * Kick in small: the question for the current key, and Pusher, which brings what happens in the rooms of one channel. What
 * happens there comes from `send`.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import express from 'express';
import { type WebSocket, WebSocketServer } from 'ws';
import { closeServer, KEEPS_CONNECTIONS } from './close-server.ts';
import type { LedHosts } from './preload.ts';

export interface PracticeKick {
  /** Where the program looks for Kick and Pusher. */
  hosts: LedHosts;
  /** The streamer's channel, as the member site has it in the profile. */
  profile: { kickChannel: string; kickRooms: { channelId: number; chatroomId: number } };
  /** The only key that Pusher accepts. */
  key: string;
  /** What Kick answers to the question for it. */
  keyAnswer: { status: number; json: unknown } | null;
  /** How often that was asked. */
  keyQuestions: number;
  /** How many lines listen to all that happens. */
  readonly lines: number;
  /** What lines have said, oldest first. */
  heard: { event: string; data: Record<string, unknown> }[];
  /** To every line that listens. Most messages come twice, for each room has two channels. */
  send(...messages: KickMessage[]): void;
  /** The same text to every open line, whatever it is. */
  sendText(text: string): void;
  /** Every line breaks off, right behind what was sent last. `code`: why. Usually Pusher wants to be called back at once. */
  drop(code?: number): void;
  close(): Promise<void>;
}

export interface KickMessage {
  room: 'chat' | 'channel';
  event: string;
  data: object;
}

export interface KickViewer {
  id: number;
  name: string;
  picture?: string;
}

const [CHANNEL, CHATROOM] = [4321, 8765];
/** Kick's real one since October 2026. */
export const KICK_KEY = '34bf7a0ff419a2a775b9';
export const KICK_PROFILE: PracticeKick['profile'] = {
  kickChannel: 'practice',
  kickRooms: { channelId: CHANNEL, chatroomId: CHATROOM },
};
const CHANNELS = {
  chat: [`chatrooms.${CHATROOM}.v2`, `chatroom_${CHATROOM}`],
  channel: [`channel.${CHANNEL}`, `channel_${CHANNEL}`],
};

export async function startPracticeKick(): Promise<PracticeKick> {
  /** By line, the channels that it listens to. */
  const lines = new Map<WebSocket, Set<string>>();
  const app = express();
  const server = createServer(KEEPS_CONNECTIONS, app);
  const websocket = new WebSocketServer({ server });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;

  const kick: PracticeKick = {
    hosts: { 'web.kick.com': port, 'ws-us2.pusher.com': port },
    profile: KICK_PROFILE,
    key: KICK_KEY,
    keyAnswer: null,
    keyQuestions: 0,
    get lines() {
      return [...lines.values()].filter(({ size }) => size === 4).length;
    },
    heard: [],
    send(...messages) {
      for (const { room, event, data } of messages) {
        for (const [line, channels] of lines) {
          for (const channel of CHANNELS[room].filter((name) => channels.has(name))) {
            line.send(frame(`App\\Events\\${event}`, data, channel));
          }
        }
      }
    },
    sendText(text) {
      for (const line of lines.keys()) line.send(text);
    },
    drop(code = 4200) {
      // Not at once: what was sent last must still go out.
      for (const line of lines.keys()) line.close(code);
      lines.clear();
    },
    async close() {
      for (const line of websocket.clients) line.terminate();
      await closeServer(server);
    },
  };

  app.post('/api/v1/realtime/connection', (_request, response) => {
    kick.keyQuestions++;
    const credentials = { app_key: kick.key, cluster: 'us2' };
    const usual = { data: { connections: [{ provider: 'pusher', credentials }] } };
    const { status, json } = kick.keyAnswer ?? { status: 200, json: usual };
    response.status(status).json(json);
  });

  websocket.on('connection', (line, { url = '' }) => {
    line.on('error', () => {}); // The other side may break off at any time.
    if (!url.startsWith(`/app/${kick.key}?`)) {
      line.send(frame('pusher:error', { code: 4001, message: 'App key not in this cluster' }));
      line.close(4001);
      return;
    }
    const channels = new Set<string>();
    lines.set(line, channels);
    line.on('close', () => lines.delete(line));
    line.on('message', (text) => {
      const message = JSON.parse(String(text));
      kick.heard.push(message);
      if (message.event === 'pusher:ping') line.send(frame('pusher:pong', {}));
      if (message.event !== 'pusher:subscribe') return;
      const { channel } = message.data;
      channels.add(channel);
      line.send(frame('pusher_internal:subscription_succeeded', {}, channel));
    });
    line.send(frame('pusher:connection_established', { socket_id: '1.1', activity_timeout: 120 }));
  });
  return kick;
}

/** Pusher sends its data as a text in the text. */
function frame(event: string, data: object, channel?: string): string {
  return JSON.stringify({ event, channel, data: JSON.stringify(data) });
}

export function say({ id, name }: KickViewer, content: string): KickMessage {
  const sender = { id, username: name, slug: name.toLowerCase() };
  return { room: 'chat', event: 'ChatMessageEvent', data: { id: crypto.randomUUID(), content, sender } };
}

export function give(
  { id, name, picture }: KickViewer,
  gift: { id: string; name: string; coins: number },
  message = '',
): KickMessage {
  return {
    room: 'channel',
    event: 'KicksGifted',
    data: {
      gift_transaction_id: crypto.randomUUID(),
      sender: { id, username: name, profile_picture: picture },
      gift: { gift_id: gift.id, name: gift.name, amount: gift.coins },
      message,
    },
  };
}

/** Both rooms hear of it. */
export function subscribe(subscriber: KickViewer): KickMessage[] {
  const data = { chatroom_id: CHATROOM, username: subscriber.name, months: 1 };
  return [{ room: 'chat', event: 'SubscriptionEvent', data }, subscriptionOnChannel(subscriber)];
}

/** What a viewer has ever given grows with each bundle. */
let givenInAll = 4000;

/**
 * Kick also tells of it as if each receiver had bought one, and the giver. Without names, as Kick sends large bundles, only
 * their number is told.
 */
export function giveSubscriptions(giver: KickViewer, given: string[] | number): KickMessage[] {
  const receivers = Array.isArray(given) ? given : [];
  const gifts = { gifted_usernames: receivers, ...(receivers !== given && { gifted_total: given }) };
  givenInAll += Array.isArray(given) ? given.length : given;
  const data = { chatroom_id: CHATROOM, gifter_username: giver.name, gifter_total: givenInAll, ...gifts };
  return [
    { room: 'chat', event: 'GiftedSubscriptionsEvent', data },
    ...receivers.flatMap((name, id) => subscribe({ id, name })),
    subscriptionOnChannel(giver),
  ];
}

function subscriptionOnChannel({ id, name }: KickViewer): KickMessage {
  const data = { user_ids: [id], username: name, channel_id: CHANNEL };
  return { room: 'channel', event: 'ChannelSubscriptionEvent', data };
}
