import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { mcSafeCmdName } from './clean-text.ts';
import { createGameTexts, type GameTexts } from './game-texts.ts';

let sent: string[];
let settings: Record<string, string>;
let platforms: number;
let resolved: string | null;
let config: { AUTH_UI_LANG: string; PROGRAM_DIR: string };
let texts: GameTexts;

beforeEach(() => {
  sent = [];
  settings = {};
  platforms = 1;
  resolved = 'Alice';
  config = { AUTH_UI_LANG: 'ja', PROGRAM_DIR: '' };
  const services = {
    config,
    connections: { connectedPlatformCount: () => platforms },
    db: { getSetting: (key: string) => settings[key] ?? null, getUser: () => ({}) },
    player: { getResolved: () => resolved },
    rcon: { sendViaRcon: async (commands: string[]) => sent.push(...commands) },
  };
  texts = createGameTexts(services as never);
});

/** The chat line as players read it, without the brand. */
function lastLine(): string {
  const parts: { text: string }[] = JSON.parse((sent.at(-1) ?? '').replace('tellraw @a ', ''));
  const line = parts.map(({ text }) => text).join('');
  expect(line).toMatch(/^\[QVR\]/);
  return line.slice(5);
}

test('a comment is one coloured line, with a platform dot only beside other platforms', () => {
  platforms = 2;
  texts.showChat('me', 'Alice', 'こんにちは', 'tiktok');
  expect(sent).toEqual([
    'tellraw @a [{"text":"[","color":"#F52BFF"},{"text":"Q","color":"#C330FE"},{"text":"V","color":"#9235FE"},{"text":"R","color":"#603AFD"},{"text":"]","color":"#2E3FFD"},{"text":"●","color":"#000000"},{"text":" ","color":"white"},{"text":"Alice","color":"yellow"},{"text":": ","color":"white"},{"text":"こんにちは","color":"white"}]',
  ]);
  platforms = 1;
  texts.showChat('me', '𝓐𝓵𝓲𝓬𝓮', 'a "b"\\\n❤️   c', 'tiktok');
  expect(lastLine()).toBe(' Alice: a "b"\\❤ c');
});

test('what the game cannot show leaves a fallback name and no empty comment', () => {
  texts.showChat('me', '🎉', '🎉🎉');
  expect(sent).toEqual([]);
  texts.showGiftChat('me', '🎉', '💎 Rose', 10, null);
  expect(lastLine()).toBe(' [QVR]: ◆ Rose×10 (◆0)');
});

test('a comment that is too long for the game’s console is cut, and so is a name', () => {
  for (const [name, comment] of [
    ['Alice', 'あ'.repeat(500)],
    ['Alice', '"'.repeat(2000)],
    ['ﷺ'.repeat(100), 'a'.repeat(300)],
  ] as const) {
    texts.showChat('me', name, comment);
    expect(lastLine()).toContain('…');
    const length = Buffer.byteLength(sent.at(-1) ?? '');
    expect([length > 1400, length <= 1446]).toEqual([true, true]);
  }
});

test('the streamer chooses what the chat repeats', () => {
  texts.showEventChat('me', 'like', 'Bob', 5);
  expect(sent).toEqual([]);
  settings.mcchat_like = '1';
  texts.showEventChat('me', 'like', 'Bob', 5);
  expect(lastLine()).toBe(' Bob: ❤×5');
  settings.mcchat_enabled = '0';
  texts.showEventChat('me', 'follow', 'Bob');
  expect(sent).toHaveLength(1);
});

test('the fixed texts follow the chosen language, then English, then stay Japanese', () => {
  config.PROGRAM_DIR = mkdtempSync(join(tmpdir(), 'game-texts-'));
  const folder = join(config.PROGRAM_DIR, 'public', 'i18n');
  mkdirSync(folder, { recursive: true });
  const script = (table: object) =>
    `(function (g) { var d = ${JSON.stringify(table)};
      if (g.QVR_I18N) g.QVR_I18N.add('xx', d);
      if (typeof module !== 'undefined' && module.exports) module.exports = d;
    })(typeof globalThis !== 'undefined' ? globalThis : this);`;
  const english = { フォローしました: 'followed', ルーレット確定: 'Winner', '（1件の）スーパーチャット': 'Super Chat' };
  writeFileSync(join(folder, 'en-screen.js'), script(english));
  writeFileSync(join(folder, 'de-screen.js'), script({ フォローしました: 'folgt jetzt', ルーレット確定: '' }));
  expect(texts.mcTr('フォローしました')).toBe('フォローしました');
  config.AUTH_UI_LANG = 'de';
  expect(['フォローしました', 'ルーレット確定', '視聴に来ました'].map(texts.mcTr)).toEqual([
    'folgt jetzt',
    'Winner',
    '視聴に来ました',
  ]);
  for (const lang of ['de', 'ja']) {
    config.AUTH_UI_LANG = lang;
    texts.showGiftChat('me', 'Mika', 'スーパーチャット', 1, 750);
  }
  expect(sent.map((command) => /"(Super Chat|スーパーチャット)×1"/.exec(command)?.[1])).toEqual([
    'Super Chat',
    'スーパーチャット',
  ]);
  rmSync(config.PROGRAM_DIR, { recursive: true });
});

test('titles: the subtitle first, no control characters', () => {
  texts.showTitle('me', 'TNT\n×2', 'a"b\t');
  expect(sent).toEqual([
    'title @a subtitle {"text":"a\\"b ","color":"yellow","bold":true}',
    'title @a title {"text":"TNT ×2","color":"red","bold":true}',
  ]);
  sent = [];
  texts.showGoalTitle(7, 5, false);
  expect(sent).toEqual([
    'title @a times 10 70 20',
    'title @a subtitle {"text":"0 TO GO!","color":"#FFD24D","bold":true}',
    'title @a title [{"text":"GOAL ","color":"#55E0FF","bold":true},{"text":"7","color":"#FFFFFF","bold":true},{"text":"/","color":"#888888","bold":true},{"text":"5","color":"#FFFFFF","bold":true}]',
  ]);
});

test('many changes of the goal at once end with the newest on the screen', async () => {
  for (const current of [1, 2, 3, 4]) texts.showGoalTitle(current, 4, current === 4);
  texts.showClearTitle();
  await vi.waitFor(() => expect(sent).toHaveLength(6));
  expect([sent[1], sent[4]]).toEqual([expect.stringContaining('3 TO GO!'), expect.stringContaining('ALL CLEAR!')]);
});

test('a rocket needs a confirmed player whose name is safe in the command', () => {
  texts.showFirework('me');
  for (resolved of [null, 'a"b']) texts.showFirework('me');
  expect(sent).toHaveLength(1);
  expect(sent[0]).toMatch(/^execute at Alice run summon firework_rocket ~ ~3 ~ \{LifeTime:25,/);
});

test.each([
  ['@ @a', undefined, 'a'],
  ['＠a', undefined, 'a'],
  [`'}',Tags:["x"],"\\`, undefined, '},Tags:[x],'],
  ['me@home', undefined, 'me@home'],
  ['Ami@rose', undefined, 'Ami＠rose'],
  [' @ ', 'handle', 'handle'],
  ['', null, '[QVR]'],
  ['🎉'.repeat(60), undefined, '🎉'.repeat(48)],
])('the viewer %j (%j) is %j in a command', (name, handle, safe) => {
  expect(mcSafeCmdName(name, handle)).toBe(safe);
});
