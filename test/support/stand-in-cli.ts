// Stands in for the command-line program where a test starts the service: `serve` answers on a real socket.
import { chmodSync } from 'node:fs';
import { createServer } from 'node:net';
import { parseArgs } from 'node:util';
import { NdjsonFrameDecoder } from '#engine/socket/frame-decoder.ts';
import { encodeFrame, type WireRequest } from '#engine/socket/wire-messages.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';

const text = { type: 'string' } as const;
const { values } = parseArgs({
  allowPositionals: true,
  options: { 'data-dir': text, 'launched-by': text, socket: text, 'mcp-port': text },
});

console.log(JSON.stringify([process.env.NODE_ENV, ...process.argv.slice(2)]));
const { STAND_IN_EXIT_CODE, HOME } = process.env;
if (STAND_IN_EXIT_CODE) {
  console.error(`${HOME}/workspace cannot be opened.`);
  process.exit(Number(STAND_IN_EXIT_CODE));
}

const answers: Record<string, unknown> = {
  'daemon.ping': { ok: true, pid: process.pid },
  'daemon.status': { ok: true, pid: process.pid, runtime: { launchedBy: values['launched-by'] } },
  'daemon.shutdown': { ok: true },
};
const socketPath = values.socket ?? layoutFor(values['data-dir']).socketPath;
const server = createServer((connection) => {
  const decoder = new NdjsonFrameDecoder({
    onFrame(frame) {
      const { id, method } = JSON.parse(frame) as WireRequest;
      const { line } = encodeFrame({ type: 'response', id, ok: true, result: answers[method] });
      connection.write(line, () => method === 'daemon.shutdown' && process.exit());
    },
    onOversizedFrame() {},
  });
  connection.on('data', (chunk) => decoder.push(chunk as Buffer)).on('error', () => {});
});
process.on('exit', () => server.close());
process.on('SIGTERM', () => process.exit());
server.listen(socketPath, () => chmodSync(socketPath, 0o600));
