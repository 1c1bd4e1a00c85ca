import { spawnSync } from 'node:child_process';
import { readTextIfPresent } from '#engine/storage/read-text.ts';
import { sumOf } from '#shared/sum.ts';

/** The memory of a service with its processes, in MB. They run one program, whose pages are in memory only once. */
export function memoryOf(pid: number): number {
  const { stdout } = spawnSync('ps', ['-o', 'pid=', '--ppid', String(pid)], { encoding: 'utf8' });
  const processes = [pid, ...stdout.split('\n').map(Number).filter(Boolean)].flatMap((id) => {
    const status = readTextIfPresent(`/proc/${id}/status`);
    // It has ended since it was listed, as `ps` itself has.
    if (status === null) return [];
    const kilobytes = (name: string) => Number(new RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]);
    return { own: kilobytes('RssAnon'), program: kilobytes('RssFile') };
  });
  const own = sumOf(processes, (process) => process.own);
  return (own + Math.max(...processes.map(({ program }) => program))) / 1024;
}
