import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['packages/**/*.test.ts', 'src/**/*.test.{ts,tsx}', 'test/**/*.test.ts', 'scripts/**/*.test.ts'],
    // Far more than any test takes: only what never ends is to fail of it, also on a busy machine.
    testTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    globalSetup: 'test/world/seeded/before-tests.ts',
  },
});
