import type { Express } from 'express';
import { cutText } from '../../rules/text.ts';
import type { Services } from '../services.ts';

/** The lines that the editor's log view shows: the newest 300, polled every few seconds. */
export interface EditorLog {
  pushWebEditorLog(message: string): void;
  /** The entries after the one with this number, oldest first. */
  webEditorLogSince(id: unknown): { appConnected: true; lines: { msg: string; at: string }[]; lastId: number };
}

const MAX_LINES = 300;
const MAX_LENGTH = 300;

export function createEditorLog(): EditorLog {
  const ring: { id: number; msg: string; at: string }[] = [];
  let lastId = 0;
  return {
    pushWebEditorLog(message) {
      lastId++;
      ring.push({ id: lastId, msg: cutText(message, MAX_LENGTH), at: new Date().toISOString() });
      if (ring.length > MAX_LINES) ring.shift();
    },
    webEditorLogSince(id) {
      const since = Number(id) || 0;
      const lines = ring.filter((line) => line.id > since).map(({ msg, at }) => ({ msg, at }));
      return { appConnected: true, lines, lastId };
    },
  };
}

export function mountEditorLog(app: Express, services: Pick<Services, 'editorLog' | 'gate'>): void {
  app.get('/api/web/app-log', services.gate.requireAuth, (req, res) => {
    res.set('Cache-Control', 'no-store').json(services.editorLog.webEditorLogSince(req.query.since));
  });
}
