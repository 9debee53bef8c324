import { expect, test, vi } from 'vitest';
import { hexColor, hexToRgba, isLightHex } from './colors.ts';
import { esc } from './text.ts';

test('what viewers and streamers write stays text in markup', () => {
  expect(esc('<b title="x">$& \'&amp;</b>')).toBe("&lt;b title=&quot;x&quot;&gt;$&amp; '&amp;amp;&lt;/b&gt;");
  expect([null, undefined, 0, false].map(esc)).toEqual(['', '', '0', 'false']);
});

test('only plain colours reach a style', () => {
  expect(['#abc', '#A1B2C3', 'red', '#abcd', '#fff;position:fixed', '#abc\n', 7].map(hexColor)).toEqual([
    '#abc',
    '#A1B2C3',
    '',
    '',
    '',
    '',
    '',
  ]);
  expect(['#ffd83d', '#fff', '#3a3a40', '#00f'].map(isLightHex)).toEqual([true, true, false, false]);
  expect(hexToRgba('#FF8000', '#08080c', 0.5)).toBe('rgba(255, 128, 0, 0.5)');
  expect(hexToRgba('#abc', '#08080c', 0.72)).toBe('rgba(8, 8, 12, 0.72)');
});

test('a framing page hears each size once, and none of a hidden page', async () => {
  const postMessage = vi.fn();
  vi.stubGlobal('window', { parent: { postMessage } });
  vi.stubGlobal('location', { origin: 'http://localhost' });
  const { reportNatural } = await import('./natural-size.ts');
  for (const [width, height] of [
    [320, 0],
    [Number.NaN, 5],
    [320.4, 99.6],
    [320, 100],
    [320, 110],
  ] as const) {
    reportNatural(width, height);
  }
  expect(postMessage.mock.calls.map(([{ w, h }, origin]) => [w, h, origin])).toEqual([
    [320, 100, 'http://localhost'],
    [320, 110, 'http://localhost'],
  ]);
  vi.unstubAllGlobals();
});
