import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Router } from 'express';
import { makeZip, type ZipFiles } from '../minecraft/zip.ts';
import { siteOf } from '../site/answers.ts';

export const ENGINE_PROGRAM = readFileSync(join(import.meta.dirname, 'engine.ts'), 'utf8');
/** So that the archive comes in pieces. */
const FILLING = Buffer.alloc(3_000_000);
const archives = new Map<string, Buffer>();

/** The engine as the member site offers it, once it has the address of the archive. */
export function engineRelease(version = '0.0.0', files: ZipFiles = {}) {
  const archive = makeZip({ 'engine/run.mts': ENGINE_PROGRAM, 'engine/voices.bin': FILLING, ...files });
  archives.set(version, archive);
  return {
    version,
    path: `/engine/${version}.zip`,
    size: archive.length,
    sha256: createHash('sha256').update(archive).digest('hex'),
    run: 'engine/run.mts',
    excludeSpeakers: ['試作'],
    defaultSpeaker: 3,
  };
}

/** Whoever asks gets it, without a token. */
export function mountEngineReleases(open: Router): void {
  open.get('/api/web/tts/engine', (request, response) => {
    const { path, ...release } = engineRelease();
    response.json({ ...release, url: siteOf(request) + path });
  });
  open.get('/engine/:version.zip', ({ params: { version } }, response) => {
    response.type('application/zip').send(archives.get(version));
  });
}
