import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type AnswerRequest, send, standInService, succeed } from '#test/support/stand-in-service.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { DaemonClient, type DaemonClientOptions } from './daemon-client.ts';
import { answerHandshake } from './handshake.ts';

const echo: AnswerRequest = (request, connection) => succeed(connection, request, request);

function client(options: DaemonClientOptions): DaemonClient {
  const made = new DaemonClient(options);
  onTestFinished(() => made.close());
  return made;
}

test('each call gets its own answer, in whatever order they come', async () => {
  const { dataDir, requests, connections } = await standInService((_request, connection) => {
    if (requests.length === 2) for (const request of requests.toReversed()) echo(request, connection);
  });
  const daemon = client({ dataDir });
  const answers = await Promise.all([
    daemon.call('daemon.status'),
    daemon.call('sites.get', { siteUid: 's' }),
  ]);
  expect(answers).toEqual([
    { type: 'request', id: 1, method: 'daemon.status' },
    { type: 'request', id: 2, method: 'sites.get', params: { siteUid: 's' } },
  ]);
  expect(connections).toHaveLength(1);
});

test('the service’s own errors arrive whole', async () => {
  const error = {
    code: 'conflict',
    message: 'Taken.',
    details: { reason: 'taken' },
    next: 'Choose another.',
  };
  const { dataDir } = await standInService(({ id }, connection) =>
    send(connection, { type: 'response', id, ok: false, error }),
  );
  await expect(client({ dataDir }).call('sites.list')).rejects.toMatchObject(error);
});

test('a late answer is dropped; the connection goes on, and numbers go on after it was lost', async () => {
  const { dataDir, requests, connections } = await standInService((request, connection) => {
    if (request.id === 2) for (const late of requests) echo(late, connection);
    if (request.id === 3) connection.destroy();
    if (request.id === 4) echo(request, connection);
  });
  const daemon = client({ dataDir });
  const lost = vi.fn();
  daemon.onClose(lost);
  await expect(daemon.call('sites.list', undefined, 500)).rejects.toMatchObject({
    code: 'timeout',
    message: "Daemon RPC 'sites.list' timed out after 500 ms.",
  });
  expect(await daemon.call('sites.list')).toMatchObject({ id: 2 });
  await expect(daemon.call('sites.list')).rejects.toMatchObject({
    details: { reason: 'daemon_unavailable' },
    message: 'Connection to the daemon was lost.',
  });
  expect(lost).toHaveBeenCalledOnce();
  expect(await daemon.call('sites.list')).toMatchObject({ id: 4 });
  expect(connections).toHaveLength(2);
});

test('events reach every listener, also past one that fails', async () => {
  const event = { type: 'invalidate', domain: 'sites', ts: 'now' } as const;
  const { dataDir } = await standInService((request, connection) => {
    connection.write('null\n{"type":"other"}\nno message\n');
    send(connection, { type: 'event', event });
    echo(request, connection);
  });
  const daemon = client({ dataDir });
  const heard = vi.fn();
  daemon.onEvent(() => {
    throw new Error('A listener failed.');
  });
  daemon.onEvent(heard);
  await daemon.call('sites.list');
  expect(heard.mock.calls).toEqual([[event]]);
});

test('a message over the limit fails its own call only, in either direction', async () => {
  const { dataDir, requests } = await standInService((request, connection) => {
    succeed(connection, request, request.method === 'sites.list' ? 'x'.repeat(1000) : 'fits');
  });
  const daemon = client({ dataDir, maxFrameBytes: 500 });
  const calls = await Promise.allSettled([
    daemon.call('sites.list'),
    daemon.call('sites.get', { siteUid: 'x'.repeat(1000) }),
    daemon.call('sites.get', { siteUid: 's' }),
  ]);
  expect(calls).toMatchObject([
    { reason: { direction: 'response', frameBytes: 1048, details: { method: 'sites.list' } } },
    { reason: { direction: 'request', frameBytes: 1070, limitBytes: 500 } },
    { value: 'fits' },
  ]);
  expect(requests.map(({ id }) => id)).toEqual([1, 3]);
});

test('a service that turns us away is not one that is away', async () => {
  const refusing = await standInService(() => {}, {
    accept: (connection) => connection.end('no message\n'),
  });
  await expect(client(refusing).ping()).rejects.toMatchObject({
    name: 'DaemonRefusedError',
    details: { reason: 'daemon_refused' },
  });
  const silent = await standInService();
  await expect(client(silent).ping(500)).rejects.toMatchObject({
    details: { reason: 'daemon_not_answering' },
  });
  expect(await client(silent).isReachable(500)).toBe(false);

  silent.stop();
  const away = { name: 'DaemonUnavailableError', details: { reason: 'daemon_unavailable' } };
  await expect(client({ dataDir: import.meta.filename }).ping()).rejects.toMatchObject(away);
  await expect(client(silent).ping()).rejects.toMatchObject(away);
  await expect(client({ dataDir: join(silent.dataDir, 'none') }).ping()).rejects.toMatchObject(away);
});

test('a socket that is open to others gets no connection', async () => {
  const { dataDir, socketPath, connections } = await standInService(echo);
  chmodSync(socketPath, 0o666);
  await expect(client({ dataDir }).ping()).rejects.toMatchObject({ details: { reason: 'socket_mode' } });
  expect(connections).toHaveLength(0);
});

test('closing fails what waits, also a connection that is still being made, and the next call connects again', async () => {
  const { dataDir, connections } = await standInService((request, connection) => {
    if (request.method === 'sites.list') echo(request, connection);
  });
  const daemon = client({ dataDir });
  const lost = vi.fn();
  daemon.onClose(lost);
  const closed = { name: 'DaemonUnavailableError', message: 'Connection to the daemon was closed.' };

  const early = daemon.call('sites.list');
  daemon.close();
  await expect(early).rejects.toMatchObject(closed);

  await daemon.call('sites.list');
  const waiting = [daemon.call('daemon.status'), daemon.call('daemon.ping')];
  await expect.poll(() => daemon.connected).toBe(true);
  daemon.close();
  for (const call of waiting) await expect(call).rejects.toMatchObject(closed);
  expect(lost).not.toHaveBeenCalled();
  await daemon.call('sites.list');
  expect(connections.length).toBeGreaterThan(1);
});

test('with the handshake, nothing is asked before both ends proved the key', async () => {
  const key = randomBytes(32);
  const event = { type: 'open', ts: 'now' } as const;
  const dataDir = temporaryFolder();
  const daemon = client({ dataDir, handshake: true });
  const heard = vi.fn();
  daemon.onEvent(heard);
  await expect(daemon.ping()).rejects.toMatchObject({ details: { reason: 'daemon_unavailable' } });

  writeFileSync(join(dataDir, 'daemon-auth.key'), key.toString('hex'));
  const answered: string[] = [];
  const service = await standInService(undefined, {
    dataDir,
    async accept(connection) {
      connection.removeAllListeners('data');
      await answerHandshake(connection, key);
      send(connection, { type: 'event', event });
      connection.resume();
      const [request] = await once(connection, 'data');
      answered.push(String(request));
      succeed(connection, JSON.parse(String(request)), 'pong');
    },
  });
  expect(await daemon.ping()).toBe('pong');
  expect(heard).toHaveBeenCalledExactlyOnceWith(event);
  expect(answered).toEqual(['{"type":"request","id":1,"method":"daemon.ping"}\n']);
  service.stop();

  const impostor = await standInService(undefined, {
    dataDir,
    accept: (connection) => connection.write('x'.repeat(70)),
  });
  await expect(client({ dataDir, handshake: true }).ping()).rejects.toMatchObject({
    details: { reason: 'daemon_not_authentic' },
  });
  expect(impostor.requests).toHaveLength(0);
});

test('long-running methods may take longer than others', async () => {
  const { dataDir, requests, connections } = await standInService();
  const daemon = client({ dataDir, timeoutMs: 500 });
  const compaction = daemon.call('maintenance.compact', {});
  await expect(daemon.call('sites.list')).rejects.toMatchObject({ code: 'timeout' });
  succeed(connections[0]!, requests[0]!, 'compacted');
  expect(await compaction).toBe('compacted');
});
