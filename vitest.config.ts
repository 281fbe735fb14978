import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{app,host,cloud,contracts,scripts}/**/*.spec.ts'],
    setupFiles: ['tests/setup.ts'],
    // The shop's clock: days, document numbers and registers follow Thai time.
    env: { TZ: 'Asia/Bangkok' },
    // Only against a test that hangs: a slow computer must pass too.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
