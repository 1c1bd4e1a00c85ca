import { once } from 'node:events';
import { chmodSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';
import { NdjsonFrameDecoder } from '#engine/socket/frame-decoder.ts';
import { encodeFrame, type WireMessage, type WireRequest } from '#engine/socket/wire-messages.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { temporaryFolder } from './temporary-folder.ts';

export interface StandInService {
  dataDir: string;
  socketPath: string;
  /** What it was asked, in order. */
  requests: WireRequest[];
  /** Every connection it ever had. */
  connections: Socket[];
  /** Ends every connection and stops listening. */
  stop(): void;
}

export type AnswerRequest = (request: WireRequest, connection: Socket) => void;

/** A service that speaks the real messages over a real socket, and behaves as the test wants. It ends with the test. */
export async function standInService(
  answer: AnswerRequest = () => {},
  {
    dataDir = temporaryFolder(),
    accept = () => {},
  }: Partial<{ dataDir: string; accept: (connection: Socket) => void }> = {},
): Promise<StandInService> {
  const { socketPath } = layoutFor(dataDir);
  const requests: WireRequest[] = [];
  const connections: Socket[] = [];
  const server = createServer((connection) => {
    connections.push(connection);
    const decoder = new NdjsonFrameDecoder({
      onFrame(text) {
        const request = JSON.parse(text) as WireRequest;
        requests.push(request);
        answer(request, connection);
      },
      onOversizedFrame() {},
    });
    connection.on('data', (chunk) => decoder.push(chunk as Buffer)).on('error', () => {});
    accept(connection);
  });
  const stop = () => {
    server.close();
    for (const connection of connections) connection.destroy();
  };
  server.listen(socketPath);
  await once(server, 'listening');
  chmodSync(socketPath, 0o600);
  onTestFinished(stop);
  return { dataDir, socketPath, requests, connections, stop };
}

export function send(connection: Socket, ...messages: WireMessage[]): void {
  connection.write(messages.map((message) => encodeFrame(message).line).join(''));
}

/** Answers a request with a result. */
export function succeed(connection: Socket, { id }: WireRequest, result: unknown = { ok: true }): void {
  send(connection, { type: 'response', id, ok: true, result });
}
