import { afterEach, expect, test, vi } from 'vitest';
import { readDefinition } from './definition.ts';

afterEach(() => vi.unstubAllGlobals());

/** All lists and records in it, itself included. */
function madeFor(value: unknown): object[] {
  const found: object[] = [];
  JSON.stringify(value, (_key, one) => {
    if (typeof one === 'object') found.push(one);
    return one;
  });
  return found;
}

test('nothing but functions stays of the page that was asked, or all of it would stay in memory', async () => {
  const theirs = {
    settings: [{ k: 'wheel', def: [{ name: 'A' }], norm: (value: unknown) => value ?? 'none' }],
    tests: [{ coins: 5 }],
  };
  const frame = { contentWindow: { OverlayRuntime: { definitionOf: () => theirs } }, onload() {}, remove: vi.fn() };
  vi.stubGlobal('document', { createElement: () => frame, body: { append: () => frame.onload() } });

  const definition = await readDefinition({ id: 'wheel' } as Parameters<typeof readDefinition>[0]);
  expect(definition).toEqual(theirs);
  const kept = new Set(madeFor(theirs));
  expect(madeFor(definition).filter((one) => kept.has(one))).toEqual([]);
  expect(frame.remove).toHaveBeenCalled();
});
