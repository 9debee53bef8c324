import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    expect: { poll: { timeout: 10_000 } },
    setupFiles: ['test/patience.ts', 'test/open-files.ts'],
    hookTimeout: 60_000,
    projects: [
      {
        extends: true,
        test: { name: 'units', include: ['{src,practice,scripts}/**/*.test.ts'], testTimeout: 20_000 },
      },
      {
        extends: true,
        test: {
          name: 'program',
          include: ['test/**/*.test.ts'],
          globalSetup: 'test/fresh-pages.ts',
          // Each walks a whole road in a browser, which a busy machine draws without a graphics card: 20 s and more. What
          // never comes is told much sooner, by each step's own patience.
          testTimeout: 120_000,
          // Files that run one after another share what they import, and the browser.
          isolate: false,
          // A machine that others use too has slow moments. The report names whatever passed only the second time.
          retry: process.env.CI ? 1 : 0,
          // Each has servers and browsers of its own, which keep several cores busy.
          maxWorkers: Math.ceil(availableParallelism() / 2),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
