import { vi } from 'vitest';

/**
 * As `expect.poll` has it in vitest.config.ts. Left alone, `vi.waitFor` gives up after a second, which says nothing about
 * the program: on a busy machine one press in a browser takes that long.
 */
const PATIENCE_MS = 10_000;

const { waitFor } = vi;
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, { timeout: PATIENCE_MS, ...(typeof options === 'number' ? { timeout: options } : options) });
