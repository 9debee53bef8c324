import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,practice,test}/**/*.test.ts'],
    testTimeout: 20_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 10_000 } },
  },
});
