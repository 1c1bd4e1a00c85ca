import { type ChildProcess, execFile } from 'node:child_process';

/** Ends a program with all that it has started, where it was started as `detached`: then it has a group of its own. */
export function endAll({ pid, exitCode }: ChildProcess): void {
  if (pid === undefined) return;
  if (process.platform === 'win32') {
    // Once it has ended, its number may be another program's.
    if (exitCode === null)
      execFile('taskkill', ['/T', '/F', '/PID', `${pid}`], { windowsHide: true }, () => {});
    return;
  }
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}
