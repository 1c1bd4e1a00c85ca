import type { ChildProcess } from 'node:child_process';

/** Asks a process to end, and answers whether it was asked. Never by its bare number, which may be another's by now. */
export function stopOwnedChild(child: ChildProcess | undefined): boolean {
  if (!child || child.exitCode !== null || child.signalCode !== null || child.killed) return false;
  try {
    return child.kill('SIGTERM');
  } catch {
    return false;
  }
}
