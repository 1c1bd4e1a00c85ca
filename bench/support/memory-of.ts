import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { sumOf } from '#shared/sum.ts';

/** The memory of a service with its processes, in MB. They run one program, whose pages are in memory only once. */
export function memoryOf(pid: number): number {
  const { stdout } = spawnSync('ps', ['-o', 'pid=', '--ppid', String(pid)], { encoding: 'utf8' });
  const processes = [pid, ...stdout.split('\n').map(Number).filter(Boolean)].map((id) => {
    const status = readFileSync(`/proc/${id}/status`, 'utf8');
    const kilobytes = (name: string) => Number(new RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]);
    return { own: kilobytes('RssAnon'), program: kilobytes('RssFile') };
  });
  const own = sumOf(processes, (process) => process.own);
  return (own + Math.max(...processes.map(({ program }) => program))) / 1024;
}
