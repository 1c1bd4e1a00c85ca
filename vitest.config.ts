import { devNull } from 'node:os';
import { join } from 'node:path';
import { configDefaults, defineConfig } from 'vitest/config';

// Each test file is a process of its own, and many start others: what one has compiled, all can use.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, 'dist', 'compiled-tests');

// How a developer's own computer is set up changes nothing: in which time zone texts tell times, or who signs commits.
process.env.TZ = 'UTC';
process.env.GIT_CONFIG_GLOBAL = devNull;

const OF_THE_WINDOW = 'src/renderer/**/*.test.{ts,tsx}';

export default defineConfig({
  test: {
    // Far more than any test takes: only what never ends is to fail of it, also on a busy machine.
    testTimeout: 900_000,
    hookTimeout: 900_000,
    expect: { poll: { timeout: 120_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{packages,src,test,scripts}/**/*.test.ts'],
          exclude: [...configDefaults.exclude, OF_THE_WINDOW],
          globalSetup: 'test/world/seeded/before-tests.ts',
          // Node.js runs the sources as they are, in half the time that Vite takes to load a world.
          experimental: { viteModuleRunner: false, nodeLoader: false },
        },
      },
      // The window's files hold JSX and styles, which only Vite can read.
      { extends: true, test: { name: 'window', include: [OF_THE_WINDOW] } },
    ],
  },
});
