/*
 * Runs real processes, mostly the current Node.js, to show that success, a failing exit, a failed
 * start and a time-out all come back as results instead of exceptions. The last test needs no
 * process: it turns ready-made results into sentences.
 */
import { expect, test } from 'vitest';
import { defaultCommandRunner, describeCommandFailure } from './command-runner.ts';

/**
 * With -e there is no script file, so the first extra argument is process.argv[1].
 */
const node = (script: string, ...args: string[]) =>
  defaultCommandRunner(process.execPath, ['-e', script, ...args]);

test('a tool gets its arguments as they are, and every way it ends is a result', async () => {
  expect(await node('process.stdout.write(process.argv[1])', 'a "b" $HOME *')).toEqual({
    code: 0,
    stdout: 'a "b" $HOME *',
    stderr: '',
  });
  expect(await node('console.log("é"); console.error("no"); process.exitCode = 3')).toEqual({
    code: 3,
    stdout: 'é\n',
    stderr: 'no\n',
  });
  expect(await defaultCommandRunner('drumel-has-no-such-tool', [])).toMatchObject({
    code: 127,
    spawnError: 'ENOENT',
  });
  // This name is a path, so EACCES stays; for a bare tool name it would become ENOENT.
  expect(await defaultCommandRunner('/', [])).toMatchObject({ code: 127, spawnError: 'EACCES' });
});

test('a tool that ignores a polite end is ended all the same when its time is up', async () => {
  // The handler swallows SIGTERM and the interval keeps the process alive, so only SIGKILL ends
  // it. That leaves no exit code, which becomes 1.
  const stubborn = 'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000)';
  const result = await defaultCommandRunner(process.execPath, ['-e', stubborn], 500);
  expect(result).toEqual({ code: 1, stdout: '', stderr: '' });
});

test.each([
  [{ code: 127, spawnError: 'ENOENT' }, 'launchctl could not be run (ENOENT).'],
  [{ code: 5, stderr: ' Busy.\n', stdout: 'Trying' }, 'launchctl enable x failed (exit 5): Busy.'],
  [{ code: 5, stdout: 'Trying\n' }, 'launchctl enable x failed (exit 5): Trying'],
  [{ code: 5 }, 'launchctl enable x failed (exit 5)'],
])('%o in words', (result, words) => {
  const complete = { stdout: '', stderr: '', ...result };
  expect(describeCommandFailure('launchctl', 'launchctl enable x', complete)).toBe(words);
});
