import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

/** Tests that open the program's own windows. Files run side by side, each on a display of its own. */
export default defineConfig({
  test: {
    root: `${import.meta.dirname}/..`,
    include: ['tests/**/*.e2e.ts'],
    setupFiles: ['tests/support/each-file.ts'],
    env: { TZ: 'Asia/Bangkok' },
    // Elsewhere than on Linux there is one desktop for all.
    maxWorkers: process.platform === 'linux' ? Math.min(4, Math.ceil(availableParallelism() / 2)) : 1,
    expect: { poll: { timeout: 30_000 } },
    testTimeout: 180_000,
    hookTimeout: 180_000,
  },
});
