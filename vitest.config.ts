import { join } from 'node:path';
import { defineConfig } from 'vitest/config';

// Each test file is a process of its own, and many start others: what one has compiled, all can use.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, 'dist', 'compiled-tests');

export default defineConfig({
  test: {
    include: ['packages/**/*.test.ts', 'src/**/*.test.{ts,tsx}', 'test/**/*.test.ts', 'scripts/**/*.test.ts'],
    // Far more than any test takes: only what never ends is to fail of it, also on a busy machine.
    testTimeout: 300_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 60_000 } },
    globalSetup: 'test/world/seeded/before-tests.ts',
  },
});
