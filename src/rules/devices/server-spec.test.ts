import { expect, test } from 'vitest';
import { sanitizeServerSpec, specProperties } from './server-spec.ts';

test('only versions that the program can run pass', () => {
  for (const version of ['1.18', '1.21', '1.21.11', '1.018', '26.1.2', '26.1.10', '26.2', '27.0', '100.0']) {
    expect(sanitizeServerSpec({ mc_version: ` ${version} ` })).toEqual({ mc_version: version });
  }
  const refused = ['1.17.1', '1.22', '1.20.4.1', '26.1', '26.1.1', '25.99.99', '2.0', '26.1.2-rc1', 'latest', 26.1];
  for (const mc_version of refused) {
    expect(() => sanitizeServerSpec({ mc_version })).toThrow(
      expect.objectContaining({ status: 400, message: expect.stringContaining(`"${mc_version}" は対応範囲外です`) }),
    );
  }
});

test('no record is no spec, and a record without anything usable still names the version', () => {
  for (const nothing of [undefined, null, 'text', 5, [{}]]) expect(sanitizeServerSpec(nothing)).toBeNull();
  for (const mc_version of [undefined, null, '', '  ']) {
    expect(sanitizeServerSpec({ mc_version, motd: 'x', properties: ['pvp'] })).toEqual({ mc_version: '26.1.2' });
  }
});

test('values are put into their range and form, or left out', () => {
  const cases: [given: object, kept: object][] = [
    [{ gamemode: ' Creative\n' }, { gamemode: 'creative' }],
    [{ gamemode: 1, difficulty: 'medium' }, {}],
    [{ gamemode: { toString: 1 }, memoryMb: { toString: 1 } }, {}],
    [{ memoryMb: '2048' }, { memoryMb: 2048 }],
    [{ memoryMb: 500 }, { memoryMb: 1024 }],
    [{ memoryMb: 100_000 }, { memoryMb: 32_768 }],
    [{ memoryMb: 2047.5 }, { memoryMb: 2048 }],
    [{ memoryMb: 'much' }, {}],
    [{ memoryMb: ' ' }, {}],
    [
      { properties: { pvp: 'TRUE', hardcore: 0, 'allow-nether': 'yes', 'spawn-monsters': 2 } },
      { properties: { pvp: 'true', hardcore: 'false' } },
    ],
    [
      { properties: { 'view-distance': '64', 'simulation-distance': 1 } },
      { properties: { 'view-distance': '32', 'simulation-distance': '2' } },
    ],
    [
      { properties: { 'view-distance': '10.9', 'simulation-distance': 'far' } },
      { properties: { 'view-distance': '10' } },
    ],
    [
      { properties: { 'level-type': 'LARGEBIOMES', 'level-seed': 12345 } },
      { properties: { 'level-type': 'largebiomes', 'level-seed': '12345' } },
    ],
    [{ properties: { 'level-seed': 'a\r\nb' } }, { properties: { 'level-seed': 'a b' } }],
    [{ properties: { 'level-seed': 'x'.repeat(200) } }, { properties: { 'level-seed': 'x'.repeat(128) } }],
    [{ properties: { 'level-seed': '  ', 'server-port': 1, 'rcon.password': 'x' }, 'online-mode': true }, {}],
  ];
  for (const [given, kept] of cases) expect(sanitizeServerSpec(given)).toEqual({ mc_version: '26.1.2', ...kept });
});

test('server.properties gets them in a fixed order', () => {
  const spec = sanitizeServerSpec({ properties: { 'view-distance': 12, pvp: false }, difficulty: 'hard' });
  expect(spec && specProperties(spec)).toEqual([
    ['difficulty', 'hard'],
    ['pvp', 'false'],
    ['view-distance', '12'],
  ]);
});
