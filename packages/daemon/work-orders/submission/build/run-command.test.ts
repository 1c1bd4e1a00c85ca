import { expect, test } from 'vitest';
import { runCommand } from './run-command.ts';

test.runIf(process.platform === 'linux')(
  'what leaves the group of a build doesn’t hold up its result',
  async () => {
    const started = performance.now();
    const run = await runCommand(['/bin/sh', '-c', 'setsid sleep 8 & sleep 0.2; echo built; exit 3'], {
      ...{ cwd: '/', env: { PATH: process.env.PATH! }, timeoutMs: 20_000 },
      signal: new AbortController().signal,
    });
    expect(run).toEqual({ exitCode: 3, timedOut: false, output: 'built\n' });
    expect(performance.now() - started).toBeLessThan(6_000);
  },
);
