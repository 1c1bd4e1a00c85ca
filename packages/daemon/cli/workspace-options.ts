import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import type { DaemonTarget } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { DaemonUnavailableError } from '#engine/socket/link-errors.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import type { OptionValues } from './command.ts';

/** Which workspace a command is about. */
export const workspaceOptions = {
  'data-dir': { type: 'string', value: 'folder', help: "The workspace's data directory, if not your own" },
  socket: { type: 'string', value: 'path', help: "The service's socket, if not the data directory's own" },
} as const;

export const jsonOption = { json: { type: 'boolean', help: 'Print the answer as JSON' } } as const;

const PATIENCE_MS = 5_000;

type WorkspaceValues = OptionValues<typeof workspaceOptions>;

export function targetOf({ 'data-dir': dataDir, socket }: WorkspaceValues): DaemonTarget {
  return {
    dataDir: dataDir ? namedFolder(dataDir) : defaultDataDir(),
    socketPath: socket && resolve(socket),
  };
}

/** Copied out of a sentence, a command may end with that one's full stop, which would name a new, empty workspace. */
function namedFolder(path: string): string {
  const folder = resolve(path);
  return existsSync(folder) ? folder : folder.replace(/\.$/, '');
}

/** Asks the running service, over a connection that ends with the work. */
export async function withService<Result>(
  target: DaemonTarget,
  work: (client: DaemonClient) => Promise<Result>,
): Promise<Result> {
  const client = new DaemonClient(target);
  try {
    // A service that hangs is told of at once, not after the whole time that a call may take.
    await client.ping(PATIENCE_MS);
    return await work(client);
  } finally {
    client.close();
  }
}

/** As `withService`, or null when no service is running. */
export async function withServiceIfAny<Result>(
  target: DaemonTarget,
  work: (client: DaemonClient) => Promise<Result>,
): Promise<Result | null> {
  try {
    return await withService(target, work);
  } catch (error) {
    if (error instanceof DaemonUnavailableError) return null;
    throw error;
  }
}
