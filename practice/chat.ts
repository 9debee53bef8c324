import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';
import express from 'express';
import { createAnswers, type ToldAnswers } from './answers.ts';
import type { StreamerData } from './site/data/streamer-data.ts';

/** The outside service in which the operators answer. The streamer's page asks it directly. */
export interface PracticeChat extends ToldAnswers {
  url: string;
  /** By which it knows the streamer. The member site hands it to the page. */
  identity(): string;
  /** The one that the page has is no longer good. */
  renewIdentity(): void;
  /** An operator writes: to the streamer, or to a guest. */
  reply(text: string, visitor?: string): void;
  /** Everything that was sent to it, oldest first. */
  sent: { path: string; body: Record<string, unknown> }[];
  close(): void;
}

interface Message {
  id: number;
  from: 'you' | 'ops';
  text: string;
  files: { path: string; name: string; kind: string }[];
  at: string;
}

const KINDS: Readonly<Record<string, string>> = {
  '.jpg': 'image',
  '.png': 'image',
  '.webp': 'image',
  '.mp4': 'video',
  '.webm': 'video',
};

/** `folder`: for what is attached. */
export async function startPracticeChat(data: StreamerData, folder: string): Promise<PracticeChat> {
  const { answer, answerAsTold } = createAnswers();
  /** Of guests, by the word that their browsers keep. */
  const guests = new Map<string, Message[]>();
  const thread = (visitor?: string) =>
    visitor ? (guests.get(visitor) ?? []) : ((data.account('chat').thread ?? []) as Message[]);
  let identities = 1;

  function add(from: Message['from'], text: string, files: Message['files'] = [], visitor = '') {
    const message = { id: thread(visitor).length + 1, from, text, files, at: new Date().toISOString() };
    const all = [...thread(visitor), message];
    if (visitor) return void guests.set(visitor, all);
    data.saveAccount('chat', { thread: all });
    data.keep();
  }

  const app = express();
  app.use((request, response, next) => {
    response.set({ 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'Content-Type, Accept' });
    if (request.method === 'OPTIONS') response.end();
    else next();
  });
  app.use('/files', express.static(folder));
  app.use(
    express.json({ limit: '26mb' }),
    (request, _response, next) => {
      if (request.method === 'POST') chat.sent.push({ path: request.path, body: request.body });
      next();
    },
    answerAsTold,
  );

  app.get('/w/thread', ({ query }, response) => {
    const visitor = query.identity ? '' : String(query.visitor);
    if (!visitor && query.identity !== chat.identity()) return void response.status(401).json({ ok: false });
    const messages = thread(visitor).map(({ files, ...message }) => ({
      ...message,
      files: files.map(({ path, ...file }) => ({ ...file, url: `${chat.url}/files/${path}` })),
    }));
    response.json({ ok: true, messages, sessionToken: 'practice-session' });
  });

  app.post('/w/message', ({ body }, response) => {
    if (!body.identityToken) {
      const visitorToken = body.visitorToken || `practice-guest-${guests.size + 1}`;
      add('you', String(body.text), [], visitorToken);
      return void response.json({ ok: true, visitorToken });
    }
    if (body.identityToken !== chat.identity()) return void response.status(401).json({ ok: false });
    mkdirSync(folder, { recursive: true });
    const files = (body.files ?? []).map(({ fileName, dataBase64 }: Record<string, string>, place: number) => {
      const ending = extname(String(fileName)).toLowerCase();
      const path = `${thread().length + 1}-${place}${ending}`;
      writeFileSync(join(folder, path), String(dataBase64), 'base64');
      return { path, name: fileName, kind: KINDS[ending] ?? 'file' };
    });
    add('you', String(body.text), files);
    response.json({ ok: true, sessionToken: 'practice-session' });
  });

  app.post('/w/attach-fail', (_request, response) => {
    response.json({ ok: true });
  });

  const server = createServer(app);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const chat: PracticeChat = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    identity: () => `practice-member-${identities}`,
    renewIdentity() {
      identities++;
    },
    reply: (text, visitor) => add('ops', text, [], visitor),
    sent: [],
    answer,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
  return chat;
}
