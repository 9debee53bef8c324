import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { writeLauncher } from '../../../../practice/launcher.ts';
import { practiceSteam } from '../../../../practice/pc-games/steam.ts';
import { cleanUp, testFolder } from '../../../../test/server.ts';
import { createSteamGames } from './steam.ts';

afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await cleanUp();
});

/** Only as a file does Windows give every letter. */
const REG = `
const [order, key, file] = process.argv.slice(2);
if (order !== 'export') process.exit(1);
const path = process.env.PRACTICE_STEAM.replaceAll('\\\\', '\\\\\\\\');
const text = '\\ufeff[' + key + ']\\r\\n"Language"="japanese"\\r\\n"SteamPath"="' + path + '"\\r\\n"Rate"="1"\\r\\n';
require('node:fs').writeFileSync(file, text, 'utf16le');
`;

test('Windows tells where Steam is, whatever the letters of its folder', async () => {
  const folder = testFolder();
  const steam = practiceSteam(join(folder, 'ゲーム'));
  writeFileSync(join(folder, 'reg.cjs'), REG);
  writeLauncher(join(folder, 'bin', 'reg.exe'), [process.execPath, join(folder, 'reg.cjs')]);
  vi.stubEnv('PATH', join(folder, 'bin') + delimiter + process.env.PATH);
  vi.stubEnv('PRACTICE_STEAM', steam);
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  const games = createSteamGames({ STEAM_DIR: '' } as never);
  const found = join(folder, 'ゲーム', 'steam-library', 'steamapps', 'common', 'Selvedge');
  expect(await games.find('Selvedge', 'Selvedge.mts')).toBe(found);
});
