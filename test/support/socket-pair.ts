import { once } from 'node:events';
import { chmodSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { temporaryFolder } from './temporary-folder.ts';

/** Both ends of a real connection over a private socket, until the test ends. The accepted end is still paused. */
export async function socketPair(): Promise<{ socketPath: string; client: Socket; accepted: Socket }> {
  const socketPath = join(temporaryFolder(), 'pair.sock');
  const server = createServer({ pauseOnConnect: true }).listen(socketPath);
  await once(server, 'listening');
  chmodSync(socketPath, 0o600);
  const client = connect(socketPath);
  const [accepted] = (await once(server, 'connection')) as [Socket];
  for (const end of [client, accepted]) end.on('error', () => {});
  onTestFinished(() => {
    client.destroy();
    accepted.destroy();
    server.close();
  });
  return { socketPath, client, accepted };
}
