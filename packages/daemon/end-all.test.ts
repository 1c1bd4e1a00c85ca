/*
 * Starts a real Node process that wouldn't end by itself and checks that endAll still ends it, by
 * itself alone, when taskkill can't be run.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import { endAll } from './end-all.ts';

test('a program ends also where Windows lacks what would end it with all that it has started', async () => {
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  await once(child, 'spawn');
  const platform = Object.getOwnPropertyDescriptor(process, 'platform')!;
  onTestFinished(() => void Object.defineProperty(process, 'platform', platform));
  Object.defineProperty(process, 'platform', { ...platform, value: 'win32' });
  vi.stubEnv('PATH', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  endAll(child);
  // SIGTERM is what child.kill() sends; the kill of a whole group would show SIGKILL here.
  expect(await once(child, 'exit')).toEqual([null, 'SIGTERM']);
});
