import { readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { cleanUp, testFolder } from '../../test/server.ts';
import { tidyDrafts } from './write-file.ts';

test('only drafts that nobody works on any more are removed', async () => {
  onTestFinished(cleanUp);
  const folder = testFolder();
  const draftOf = (name: string) => `${name}.${crypto.randomUUID()}.tmp`;
  const [left, underway] = [draftOf('device-token.json'), draftOf('version.json')];
  const names = [left, underway, 'device-token.json', 'mine.tmp'];
  for (const name of names) writeFileSync(join(folder, name), '');
  for (const name of names.filter((one) => one !== underway)) utimesSync(join(folder, name), 1, 1);
  await tidyDrafts(folder);
  expect(readdirSync(folder).sort()).toEqual(names.slice(1).sort());
});
