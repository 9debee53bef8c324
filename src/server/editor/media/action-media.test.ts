import { mkdirSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../../test/database.ts';
import type { Services } from '../../services.ts';
import { createActionMedia } from './action-media.ts';

/** How often a virus scanner still refuses a new file's name. */
const held = vi.hoisted(() => ({ times: 0 }));
function refuseHeld() {
  if (held.times-- > 0) throw Object.assign(new Error('held'), { code: 'EPERM' });
}
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  return {
    ...fs,
    renameSync(from: string, to: string) {
      refuseHeld();
      fs.renameSync(from, to);
    },
  };
});
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>();
  return {
    ...fs,
    async rename(from: string, to: string) {
      refuseHeld();
      await fs.rename(from, to);
    },
  };
});

const DRAWING = '<svg>絵</svg>';
const base64 = Buffer.from(DRAWING).toString('base64');

function start() {
  const { db, file } = temporaryDatabase();
  const USER_DATA = dirname(file.name);
  for (const folder of ['action-images', 'action-files']) mkdirSync(join(USER_DATA, folder));
  const media = createActionMedia({ config: { USER_DATA }, db } as unknown as Services);
  return { db, media, files: (folder: string) => readdirSync(join(USER_DATA, folder)) };
}

test('a picture that comes as text becomes one file, however it is written', () => {
  const { media, files } = start();
  const address = media.persistActionImage(`data:image/SVG+xml;base64,${base64}`);
  expect(address).toMatch(/^\/action-images\/[0-9a-f]{64}\.svg$/);
  expect(media.persistActionImage(`data:image/svg+xml,${encodeURIComponent(DRAWING)}`)).toBe(address);
  expect(files('action-images')).toEqual([String(address).slice('/action-images/'.length)]);
  expect(media.persistActionImage(`data:;base64,${base64}`)).toMatch(/\.png$/);
  expect(media.persistAudioFile(`data:;base64,${base64}`)).toMatch(/^\/action-files\/.*\.mp3$/);

  vi.spyOn(console, 'error').mockReturnValue();
  const others = [
    address,
    '/bundled-images/a.png',
    'https://a.example/b',
    'key',
    'data:image/png;a=b;base64,AA',
    'data:,%',
  ];
  expect(others.map(media.persistActionImage)).toEqual(others);
  expect(['', undefined].map(media.persistActionImage)).toEqual([null, null]);
});

test('a large sound that a virus scanner holds for a moment is kept', async () => {
  const { media, files } = start();
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  onTestFinished(() => void vi.restoreAllMocks());
  held.times = 15;
  const address = await media.keepFile('sound', 'audio/wav', Buffer.from(DRAWING));
  expect(files('action-files')).toEqual([address.slice('/action-files/'.length)]);
});

test('pictures of older rules move into files, once', () => {
  const { db, media } = start();
  const setId = db.createActionSet(1, 'set');
  const images = [`data:image/png;base64,${base64}`, 'key', 'data:,%', `data:image/gif;base64,${base64}`];
  const ids = images.map((actionImage) => db.saveActionV2(1, { setId, actionImage }) ?? 0);
  db.deleteActionV2(ids[3] ?? 0);
  vi.spyOn(console, 'error').mockReturnValue();
  const said = vi.mocked(console.log).mockClear();
  media.migrateActionImages();
  media.migrateActionImages();
  expect(said.mock.calls).toEqual([['[migrate] 画像をファイル化: 2件']]);
  expect(db.getAllActionImagesRaw().map(({ action_image: image }) => image)).toEqual([
    expect.stringMatching(/^\/action-images\/.*\.png$/),
    'key',
    'data:,%',
    expect.stringMatching(/\.gif$/),
  ]);
});
