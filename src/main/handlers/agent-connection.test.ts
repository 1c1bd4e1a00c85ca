import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ensureRelaySecret, type RelayProof, relayHmac } from '#engine/mcp/relay-proof.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { startWorld } from '#test/world/world.ts';
import { agentConnectionHandlers } from './agent-connection.ts';
import type { Daemon } from './app-handlers.ts';
import { proveEndpoint } from './prove-endpoint.ts';

test("the endpoint proves that it is this workspace's own, and each client is told how to find it", async () => {
  const world = await startWorld();
  const { ask } = await askBridge(world);
  const endpoint = world.service.context.mcp.address;
  expect(await ask('mcp.testConnection', {})).toMatchObject({ state: 'verified', endpoint });
  const snippets = await ask('mcp.snippets', {});
  expect(snippets.endpoint).toBe(endpoint);
  expect(snippets.clients.map(({ id, format }) => [id, format])).toEqual([
    ['t3-code', 'json'],
    ['claude-code', 'cli'],
    ['codex', 'toml'],
    ['antigravity', 'json'],
    ['cursor', 'json'],
    ['windsurf', 'json'],
  ]);
  for (const { snippet, fileHint } of snippets.clients) {
    expect(snippet).toContain(endpoint);
    expect(fileHint).toMatch(/./);
  }

  const token = `dml_p_${'x'.repeat(43)}`;
  const code = async (more: object) =>
    (await world.call('mcp.printConfig', { client: 'cursor', token, ...more })).snippets[0]!.code;
  expect(await code({})).toContain('"Bearer dml_p_xxxx••••"');
  expect(await code({ reveal: true })).toContain(`"Bearer ${token}"`);
});

test('what to paste can be said while the service is away', async () => {
  const daemon = {
    call: () => Promise.reject(new Error('away')),
    getConnectionInfo: () => ({ mcpPort: 0 }),
  } as unknown as Daemon;
  const { endpoint, clients } = await agentConnectionHandlers(daemon)['mcp.snippets']();
  expect(endpoint).toBe('http://127.0.0.1:43287/mcp');
  expect(clients).toHaveLength(6);
  expect(clients[2]).toEqual({
    id: 'codex',
    label: 'Codex',
    format: 'toml',
    snippet:
      '[mcp_servers.drumel]\nurl = "http://127.0.0.1:43287/mcp"\nbearer_token_env_var = "DRUMEL_MCP_TOKEN"',
    note: 'Paste into ~/.codex/config.toml and export your bearer token.',
  });
});

type Answer = (proof: RelayProof, secret: string) => [status: number, body: string];

const signed = (proof: RelayProof, secret: string) =>
  JSON.stringify({ ...proof, hmac: relayHmac(secret, proof.nonce, proof.ts) });

test.each<[what: string, answer: Answer, state: string]>([
  ['the right proof', (proof, secret) => [200, signed(proof, secret)], 'verified'],
  ["another workspace's proof", (proof) => [200, signed(proof, 'cd'.repeat(32))], 'unverified'],
  [
    'an old proof',
    (proof, secret) => [200, signed({ ...proof, ts: proof.ts - 11_000 }, secret)],
    'unverified',
  ],
  [
    'a proof of something else',
    (proof, secret) => [200, signed({ ...proof, nonce: '' }, secret)],
    'unverified',
  ],
  ['a proof in a refusal', (proof, secret) => [404, signed(proof, secret)], 'unverified'],
  ['a long proof', (proof, secret) => [200, signed(proof, secret).padEnd(1_025)], 'unverified'],
  ['a page', () => [200, '<html>'], 'unverified'],
])('an endpoint that answers with %s', async (_, answer, state) => {
  const dataDir = temporaryFolder();
  const secret = await ensureRelaySecret(dataDir);
  const server = createServer(({ url }, response) => {
    const nonce = new URL(url!, 'http://localhost').searchParams.get('nonce')!;
    const [status, body] = answer({ nonce, ts: Date.now(), hmac: '' }, secret);
    response.writeHead(status).end(body);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const endpoint = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`;
  expect(await proveEndpoint(endpoint, dataDir)).toMatchObject({ state, endpoint });
  expect(await proveEndpoint(endpoint, join(dataDir, 'none'))).toMatchObject({ state: 'unverified' });
});

test.each([
  'http://localhost:43287/mcp',
  'http://127.0.0.1:65536/mcp',
  'http://127.0.0.1:043287/mcp',
  'http://127.0.0.1:43287/mcp/',
])('%s is no address to ask', async (endpoint) => {
  expect(await proveEndpoint(endpoint, '')).toEqual({ state: 'unverified', endpoint: null });
});
