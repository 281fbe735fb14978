import { defineConfig } from 'vitest/config';

/** Tests that open the program's own windows: one after the other, as on a real desktop. */
export default defineConfig({
  test: {
    root: `${import.meta.dirname}/..`,
    include: ['tests/**/*.e2e.ts'],
    globalSetup: ['tests/support/desktop.ts'],
    env: { TZ: 'Asia/Bangkok' },
    fileParallelism: false,
    testTimeout: 120_000,
    hookTimeout: 120_000,
  },
});
