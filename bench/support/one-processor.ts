import { spawnSync } from 'node:child_process';

/**
 * Keeps this process and those it starts to one processor, where the system allows it. Otherwise a short exchange
 * mostly measures how long an idle processor takes to wake, which in a virtual machine varies fivefold.
 */
export function onOneProcessor(): Disposable {
  const before = /\w+$/m.exec(taskset())?.[0];
  taskset('1');
  return {
    [Symbol.dispose]() {
      if (before) taskset(before);
    },
  };
}

function taskset(...mask: string[]): string {
  return spawnSync('taskset', ['--pid', ...mask, String(process.pid)], { encoding: 'utf8' }).stdout ?? '';
}
