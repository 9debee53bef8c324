import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Express } from 'express';
import type { PracticeChat } from '../../chat.ts';
import { isForGuest } from '../data/asking.ts';
import { daysAgo } from '../data/days.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';

const QUOTA_BYTES = 2 * 1024 ** 3;

/** The conversation with the operators as far as the site keeps it, and what they get to see. */
export function mountHelp(app: Express, data: StreamerData, chat: PracticeChat): void {
  const inbox = () => ({ messages: [] as SiteRow[], optout: false, seen: 0, ...data.account('inbox') });
  const save = (fields: SiteRow) => data.saveAccount('inbox', { ...inbox(), ...fields });
  const write = (body: unknown, ref: string) => {
    const { messages } = inbox();
    const id = messages.length + 1;
    const at = new Date(Date.now() + 9 * 60 * 60 * 1000).toISOString().slice(0, 19).replace('T', ' ');
    save({ messages: [...messages, { id, sender: 'member', kind: '', body, ref, files: [], read: true, at }] });
    return id;
  };

  app.get('/api/web/messages', ({ query }, response) => {
    const { messages, optout, seen } = inbox();
    if (isForGuest()) return void response.json({ signedIn: false, messages: [], unread: 0, optout: false });
    const shown = messages.filter(({ kind }) => kind !== 'agency' || !query.store);
    const unread = shown.filter(({ read }) => !read).length;
    const murlane = { base: chat.url, site: 'practice', identity: chat.identity(), seen, maxMb: 20 };
    response.json({ signedIn: true, messages: shown, unread, optout, murlane });
  });
  app.post('/api/web/messages', ({ body }, response) => {
    write(body.body, body.tag);
    response.json({ success: true });
  });
  app.post('/api/web/messages/read', ({ body: { upTo, store, murlaneSeen } }, response) => {
    const { messages, seen } = inbox();
    const isSeen = ({ id, kind, read }: SiteRow) => read || (Number(id) <= upTo && !(store && kind === 'agency'));
    save({
      messages: messages.map((message) => ({ ...message, read: isSeen(message) })),
      seen: Math.max(seen, murlaneSeen),
    });
    response.json({ success: true });
  });
  app.post('/api/web/messages/optout', ({ body }, response) => {
    save({ optout: body.optout });
    response.json({ success: true });
  });
  app.post('/api/web/feedback', ({ body }, response) => {
    // The operators have it, and nobody to answer.
    if (isForGuest()) return void response.json({ success: true });
    response.json({ success: true, id: write(body.body, `request:${inbox().messages.length + 1}`) });
  });
  // From the program, and from the editor at this site.
  app.post(['/api/bug-report', '/api/web/bug-report'], (_request, response) => {
    response.json({ success: true, reportId: `practice-${Date.now().toString(36)}` });
  });
}

/** `files` tells where the streamer's own files lie, by their kind. */
export function mountStorageAndConsent(app: Express, data: StreamerData, files: (kind: string) => string): void {
  app.get('/api/web/storage', (_request, response) => {
    const byKind = { image: sizeOf(files('pictures')), audio: sizeOf(files('sounds')), video: sizeOf(files('videos')) };
    const usedBytes = byKind.image + byKind.audio + byKind.video;
    response.json({ ok: true, quotaBytes: QUOTA_BYTES, usedBytes, byKind });
  });

  const consent = () => ({ material_ok: false, no_record: false, ...data.account('consent') });
  app.get('/api/web/tembrook/consent', (_request, response) => {
    response.json({ success: true, material_ok: consent().material_ok });
  });
  app.post('/api/web/tembrook/consent', ({ body }, response) => {
    data.saveAccount('consent', { ...consent(), material_ok: body.ok });
    response.json({ success: true });
  });
  app.get('/api/web/tembrook/no-record', (_request, response) => {
    response.json({ success: true, show: true, no_record: consent().no_record });
  });
  app.post('/api/web/tembrook/no-record', ({ body }, response) => {
    data.saveAccount('consent', { ...consent(), no_record: body.off });
    response.json({ success: true });
  });
}

function sizeOf(folder: string): number {
  try {
    return readdirSync(folder).reduce((size, name) => size + statSync(join(folder, name)).size, 0);
  } catch {
    return 0;
  }
}

/** What waits for a streamer who has used the program for a while. */
export function earlierMessages(data: StreamerData): void {
  const message = { kind: '', ref: '', refText: null, files: [], read: true };
  data.saveAccount('inbox', {
    messages: [
      {
        ...message,
        id: 1,
        sender: 'member',
        ref: 'request:1',
        body: 'ルーレットの色を自分で選びたいです',
        at: daysAgo(14, '21:04:10'),
      },
      {
        ...message,
        id: 2,
        sender: 'ops',
        refText: { label: 'リクエスト', text: 'ルーレットの色を自分で選びたいです' },
        body: 'できるようになりました！くわしくはhttps://practice.example/guide/roulette/をどうぞ。',
        at: daysAgo(10, '10:30:00'),
      },
      {
        ...message,
        id: 3,
        sender: 'ops',
        kind: 'agency',
        body: '練習エージェンシーより：来週のイベントに参加しませんか？',
        read: false,
        at: daysAgo(4, '12:00:00'),
      },
    ],
  });
}
