import { join } from 'node:path';
import type { Express } from 'express';
import type { GiftScene, Recording, RecordingList } from '../../../src/rules/editor/viewer-records.ts';
import { totalsOf } from './viewer-counts.ts';
import { earlierStreams } from './viewer-history.ts';

const FOLDER = join(import.meta.dirname, 'recordings');
const DAYS_LEFT = [6, 3, 1];

/** The gifts of the video, the best first. */
const SCENES: GiftScene[] = [
  { start: 80, end: 87 },
  { start: 20, end: 26 },
  { start: 62, end: 68 },
];

/** The videos of the last broadcasts, which are one and the same here, and the page that makes clips of them. */
export function mountRecordings(app: Express): void {
  const recordings = () =>
    earlierStreams()
      .slice(-DAYS_LEFT.length)
      .reverse()
      .map(({ day, start, end, visits }, index): Recording => {
        const stats = { span_min: (end - start) / 60_000, ...totalsOf(visits), peak: visits.length * 3 };
        return {
          recording: `practice_${day}`,
          started_at: new Date(start).toISOString(),
          ended_at: new Date(end).toISOString(),
          days_left: DAYS_LEFT[index] ?? 0,
          // The oldest is from before they were counted.
          ...(index < 2 && { stats }),
        };
      });

  app.get('/api/web/clips/recordings', (_request, response) => {
    const list: RecordingList = { recordings: recordings(), keepDays: 7 };
    response.json(list);
  });
  app.get('/api/web/clip/video', (_request, response) => response.sendFile(join(FOLDER, 'evening.webm')));
  app.get('/api/web/clip/seq', ({ query: { dir } }, response) => {
    const hasGifts = recordings().findIndex(({ recording }) => recording === dir) !== 1;
    response.json({ seq: hasGifts ? SCENES : [] });
  });
  app.get('/api/web/clip', (_request, response) => response.sendFile(join(FOLDER, 'clip-editor.html')));
  app.post('/api/web/clip/export', ({ body }, response) => {
    response.json({ ok: true, scenes: body.scenes });
  });
}
