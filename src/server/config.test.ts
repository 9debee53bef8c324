import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readConfig } from './config.ts';

test.each([
  ['of the streamer', {}, join('data', 'youtube-gift-learned.json'), join('data', 'youtube-gift-regions.json')],
  [
    'of a trial run',
    { E2E: '1' },
    join(tmpdir(), 'qvr-e2e-youtube-gift-learned.json'),
    join(tmpdir(), 'qvr-e2e-youtube-gift-regions.json'),
  ],
  ['that are named', { E2E: '1', YOUTUBE_LEARNED_FILE: 'a', YOUTUBE_REGIONS_FILE: 'b' }, 'a', 'b'],
])('the lists of gifts %s lie in their own place', (_, env, learned, regions) => {
  const config = readConfig({ USER_DATA: 'data', ...env });
  expect([config.YOUTUBE_LEARNED_FILE, config.YOUTUBE_REGIONS_FILE]).toEqual([learned, regions]);
});
