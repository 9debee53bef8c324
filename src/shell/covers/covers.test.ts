import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CoverOptions, Covers } from '../desktop/cover.ts';
import { type Captcha, createCaptcha } from './captcha.ts';
import { createMosaic, type Mosaic } from './mosaic.ts';

/** A window system that opens covers at once. Those that are open, by what stands at the end of their address. */
let open: Map<string, CoverOptions>;
let hotkey: (() => void) | null;
let refusal: string | null;
const log = vi.fn();
const covers: Covers = {
  async open(options) {
    if (refusal) throw new Error(refusal);
    const name = options.address.split('/').at(-1) ?? '';
    open.set(name, options);
    return {
      close() {
        open.delete(name);
        // The system tells it later, when there may be another one.
        setTimeout(options.onClosed, 100);
      },
    };
  },
  onHotkey(run) {
    hotkey = run;
    return () => {
      hotkey = null;
    };
  },
};

let captcha: Captcha;
let mosaic: Mosaic;

beforeEach(() => {
  vi.useFakeTimers();
  open = new Map();
  hotkey = refusal = null;
  captcha = createCaptcha(covers, log);
  mosaic = createMosaic({ covers, programDir: '/program', log });
});
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

const after = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  return [...open.keys()];
};
const puzzle = (name: string, sec = 20) => captcha.captchaOpen(`https://site.example/${name}`, sec);

test.each([
  [20, 30],
  [0, 50],
  [Number.NaN, 50],
  [-5, 11],
  [0.5, 11],
  [1e12, 2_147_483],
])('a captcha for %d s is gone after %d s, whatever its page does', async (sec, limit) => {
  puzzle('a', sec);
  expect(await after(limit - 0.1)).toEqual(['a']);
  expect(await after(1)).toEqual([]);
});

test('the next puzzle goes to the open captcha, and brings its own time', async () => {
  puzzle('a', 20);
  await after(25);
  puzzle('b', 5);
  expect(await after(14)).toEqual(['a']);
  expect(await after(2)).toEqual([]);
  captcha.captchaOpen('file:///etc/passwd', 20);
  expect(await after(1)).toEqual([]);
});

test('Escape closes a captcha that hangs; what came meanwhile opens after it', async () => {
  puzzle('a');
  await after(0);
  open.get('a')?.onEscape();
  await after(1);
  open.get('a')?.onEscape();
  puzzle('b');
  puzzle('c');
  expect(await after(0.4)).toEqual(['a']);
  expect(await after(0.2)).toEqual(['c']);
  expect(await after(29)).toEqual(['c']);
  expect(await after(1)).toEqual([]);
});

test('a captcha that has gone has no say over the next one', async () => {
  puzzle('a');
  await after(0);
  const gone = open.get('a');
  gone?.onEscape();
  gone?.onMessage('qvr-captcha-close');
  puzzle('b');
  expect(await after(0)).toEqual(['b']);
  gone?.onMessage('qvr-captcha-close');
  gone?.onFailed('late');
  gone?.onEscape();
  expect(await after(5)).toEqual(['b']);
  expect(log).not.toHaveBeenCalled();
  open.get('b')?.onFailed('no line');
  expect(await after(0)).toEqual([]);
  expect(log).toHaveBeenCalledExactlyOnceWith('Captchaを表示できません（no line）');
  puzzle('c');
  expect(await after(0)).toEqual(['c']);
});

test.each([
  [10, 12, 10, 12],
  [500, 2, 300, 4],
  [0, 0, 15, 24],
  [0.2, 99, 1, 80],
])('a mosaic of %d s in blocks of %d is there for %d s in blocks of %d', async (sec, block, limit, size) => {
  mosaic.mosaicOpen(sec, block);
  expect(await after(limit - 0.1)).toEqual([`mosaic.html?block=${size}`]);
  expect(await after(0.2)).toEqual([]);
  expect(hotkey).toBeNull();
});

test('gifts in a row keep the mosaic up; Ctrl+Alt+M ends it and is free again', async () => {
  mosaic.mosaicOpen(10, 12);
  await after(9);
  mosaic.mosaicOpen(10, 40);
  expect(await after(9)).toEqual(['mosaic.html?block=12']);
  hotkey?.();
  expect(await after(0)).toEqual([]);
  expect(hotkey).toBeNull();

  mosaic.mosaicOpen(10, 12);
  await after(0);
  open.get('mosaic.html?block=12')?.onMessage('qvr-mosaic-close');
  expect(await after(0)).toEqual([]);
});

test('where nothing can be laid over the screen, one line says so', async () => {
  refusal = 'no such thing';
  mosaic.mosaicOpen(10, 12);
  await after(20);
  expect(log).toHaveBeenCalledExactlyOnceWith('モザイクを表示できません（no such thing）');
  expect(hotkey).toBeNull();
  refusal = null;
  mosaic.mosaicOpen(10, 12);
  expect(await after(0)).toHaveLength(1);
});
