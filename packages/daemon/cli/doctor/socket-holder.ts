import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** The process that listens on a socket, as far as the system tells: Windows never does. */
export async function socketHolder(socketPath: string): Promise<{ pid: number; name: string } | null> {
  try {
    if (process.platform === 'linux') {
      const { stdout } = await run('ss', ['-xlpnH', 'src', socketPath], { timeout: 2000 });
      const [, name, pid] = /users:\(\("([^"]*)",pid=(\d+)/.exec(stdout) ?? [];
      return name === undefined ? null : { pid: Number(pid), name };
    }
    if (process.platform !== 'darwin') return null;
    const { stdout } = await run('lsof', ['-Fpc', socketPath], { timeout: 2000 });
    const [, pid, name] = /^p(\d+)\nc(.*)/.exec(stdout) ?? [];
    return name === undefined ? null : { pid: Number(pid), name };
  } catch {
    return null;
  }
}
