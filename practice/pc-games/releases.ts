import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express, Router } from 'express';
import { makeZip, type ZipFiles } from '../minecraft/zip.ts';
import { siteOf } from '../site/answers.ts';

const PROGRAM = readFileSync(join(import.meta.dirname, 'quakefold.ts'), 'utf8');
/** So that the archive comes in pieces. */
const FILLING = Buffer.alloc(3_000_000);
const archives = new Map<string, Buffer>();

/** The game as the member site offers it, once it has the address of the archive. */
export function gameRelease(version = '1.0.0', files: ZipFiles = {}, port = 54320) {
  const archive = makeZip({ 'game/quakefold.mts': PROGRAM, 'game/ground.bin': FILLING, ...files });
  archives.set(version, archive);
  return {
    name: 'Quakefold',
    version,
    path: `/game/${version}.zip`,
    size: archive.length,
    sha256: createHash('sha256').update(archive).digest('hex'),
    run: 'game/quakefold.mts',
    listen: `http://localhost:${port}/action/`,
    auth: 'Bearer quakefold-listener',
  };
}

export function mountGameReleases(app: Express): void {
  app.get('/api/web/send-games/quakefold/release', (request, response) => {
    const { path, ...release } = gameRelease();
    response.json({ ...release, url: siteOf(request) + path });
  });
}

/** Whoever knows the address gets it. */
export function mountGameArchives(open: Router): void {
  open.get('/game/:version.zip', ({ params: { version } }, response) => {
    response.type('application/zip').send(archives.get(version));
  });
}
