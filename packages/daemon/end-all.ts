import { type ChildProcess, execFile } from 'node:child_process';

/** Ends a program with all that it has started, where it was started as `detached`: then it has a group of its own. */
export function endAll(child: ChildProcess): void {
  const { pid, exitCode } = child;
  if (pid === undefined) return;
  try {
    if (process.platform !== 'win32') process.kill(-pid, 'SIGKILL');
    // Once it has ended, its number may be another program's.
    else if (exitCode === null)
      execFile('taskkill', ['/T', '/F', '/PID', `${pid}`], { windowsHide: true }, (error) => {
        if (error) child.kill();
      });
  } catch {
    // As above: where nothing can end them all, the program itself ends at least.
    child.kill();
  }
}
