/*
 * Takes an uploaded picture, stores it under a name made from its contents and serves it under
 * "/oi".
 */
import { createHash } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import express, { type Express } from 'express';
import { replaceFile } from '../../src/common/write-file.ts';

const ENDINGS: Record<string, string> = { 'image/jpeg': 'jpg', 'image/svg+xml': 'svg' };

/** Pictures that the streamer brings along. */
export function mountPictures(app: Express, folder: string): void {
  const readForm = express.raw({ type: 'multipart/form-data', limit: '20mb' });
  app.post('/api/web/overlay-image', readForm, async (request, response) => {
    // The form's boundary stands in this header, and without it formData() can't split the body.
    // `Response` is the platform's own class here, not the one from express.
    const headers = { 'content-type': request.get('content-type') ?? '' };
    const file = (await new Response(request.body, { headers }).formData()).get('image');
    // A missing field gives null and a plain text field a string, so both are refused.
    if (!(file instanceof File)) {
      response.status(400).json({ error: 'no file' });
      return;
    }
    const bytes = new Uint8Array(await file.arrayBuffer());
    const ending = ENDINGS[file.type] ?? file.type.replace('image/', '');
    // The same bytes give the same name, so a picture brought twice is kept once.
    const name = `${createHash('sha256').update(bytes).digest('hex')}.${ending}`;
    mkdirSync(folder, { recursive: true });
    replaceFile(join(folder, name), bytes);
    response.json({ url: `/oi/${name}` });
  });
  app.use('/oi', express.static(folder));
}
