/*
 * These tests drive the agents' endpoint from outside, over real HTTP on 127.0.0.1. Each one
 * starts a world of its own, connects agents whose tokens are made for it, and checks what comes
 * back through `use`, which calls a tool, or through plain requests. `world.call` stands on the
 * other side: it gives the endpoint's address, revokes tokens and shows what the service has noted
 * about an agent.
 */
import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { ALLOWED_QUERY_VIEWS } from '#engine/mcp/query-views.ts';
import { READ, READ_TOOLS } from '#engine/mcp/read-tools.ts';
import { readRelaySecret, relayHmac } from '#engine/mcp/relay-proof.ts';
import { SERVER_INSTRUCTIONS } from '#engine/mcp/server-instructions.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { DAEMON_METHODS } from '#shared/daemon-registry/daemon-methods.ts';
import { connectedAgent, PROTOCOLS } from '#test/support/connected-agent.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';
import { examplePrompt, PROMPT_KINDS } from '#window/screens/settings/agents/prompts.ts';

test.each(PROTOCOLS)(
  'an agent that speaks %j is told of every tool, and reads with some',
  async (protocol) => {
    const world = await startWorld({ seeded: true });
    const { client, use, profile } = await connectedAgent(world, 'Reader', ['read'], protocol);
    expect(client.getInstructions()).toBe(SERVER_INSTRUCTIONS);
    const { tools } = await client.listTools();
    // A daemon method may offer several tools or none, so the lists are flattened. Comparing sets
    // leaves the order open, and a tool missing on either side fails the test.
    const named = Object.values(DAEMON_METHODS).flatMap(({ tools }) => tools);
    expect(new Set(tools.map(({ name }) => name))).toEqual(new Set(named));
    const reading = tools.filter(({ annotations }) => annotations?.readOnlyHint);
    expect(reading.map(({ name }) => name).sort()).toEqual([...READ_TOOLS].sort());
    // Pins the size of the list too: whoever adds a reading tool has to change this number as well
    // as READ_TOOLS.
    expect(reading).toHaveLength(27);
    expect(reading[0]!.annotations).toEqual(READ);
    // What is asked for each time, also when nobody is there to answer.
    const asking = tools.filter(
      ({ annotations: hints }) => hints?.destructiveHint ?? hints?.openWorldHint ?? true,
    );
    // `??` passes over only null and undefined, so a destructiveHint of false settles the matter
    // and openWorldHint is no longer looked at. A tool that gives neither hint counts as asking.
    expect(asking.map(({ name }) => name).sort()).toEqual([
      ...['dfs_run', 'paid_confirm', 'prospect_audit', 'release_manage', 'work_order_cancel'],
    ]);

    const { answer } = await use('sites_find', { search: 'Tidewell' });
    expect(answer).toMatchObject({ count: 1, sites: [{ slug: 'tidewell-plumbing' }] });
    const asked = PROMPT_KINDS.map(({ value }) => examplePrompt(value, 'tidewell-plumbing')!);
    for (const prompt of [...asked, 'Call status with {}', 'Call work_order_list with {}']) {
      // The arguments must be JSON without spaces, because `\S*` stops at the first one. 'Call
      // status with {}' yields the tool `status` and the arguments `{}`. A prompt of another form
      // makes exec return null, and the destructuring then fails the test.
      const [, tool, args] = /Call (\S+) with (\{\S*\})/.exec(prompt)!;
      const { isError, answer } = await use(tool!, JSON.parse(args!));
      expect(isError, `${tool}: ${JSON.stringify(answer)}`).toBeFalsy();
    }
    // `sites_find` was the first reading tool used above, and the many calls after it must not
    // replace it as first_read.
    const { profiles } = await world.call('mcp.tokens.list');
    expect(profiles.find(({ profile_id }) => profile_id === profile.profile_id)).toMatchObject({
      first_read: { tool: 'sites_find' },
    });
    // The status tells an agent about the service, but not where on the disk its data lies.
    expect(JSON.stringify(await use('status'))).not.toContain(world.dataDir);
  },
);

test('an agent reads of rivals and citations, and buys what it had priced, once', async () => {
  const world = await startWorld({ seeded: true });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { use } = await connectedAgent(world, 'Buyer');
  const site = 'tidewell-plumbing';
  expect((await use('rival_monitor', { site })).answer.rivals).not.toEqual([]);
  expect((await use('competitor_history', { site })).answer.pages).not.toEqual([]);
  const { questions } = (await use('citation_history', { site })).answer;
  expect(questions[0]).toMatchObject({
    ...{ state: 'compared', prompt: expect.any(String), addedDomains: expect.any(Array) },
    current: { received: 3, citations: { assessed: 3 } },
  });

  const search = { site, action: 'serp', queries: ['plumber geelong'] };
  // Asking to run at once, without a preview, is an error. The same search without `dryRun` gives
  // a preview, and the empty book shows that neither call has reached the provider.
  expect(await use('dfs_run', { ...search, dryRun: false })).toMatchObject({ isError: true });
  const { preview } = (await use('dfs_run', search)).answer.result;
  expect(provider.book).toEqual([]);
  // Both rounds send the same previewId and idempotencyKey. The first buys; the second is answered
  // with the finished job and `deduplicated: true`, so the book below still holds one entry and
  // not two.
  for (const deduplicated of [false, true]) {
    const { answer } = await use('paid_confirm', { previewId: preview.previewId, idempotencyKey: 'buy' });
    expect(answer).toMatchObject({ deduplicated, job: { state: 'succeeded' } });
  }
  expect(provider.book).toHaveLength(1);
});

test('what an agent may not do is refused in words that it can act on', async () => {
  const world = await startWorld({ seeded: true });
  const { use } = await connectedAgent(world, 'Writer');
  // A method whose `ask` is not null is kept for the owner. Called by its method name as if it
  // were a tool, it is refused with that text in `next`, so the agent knows whom to turn to and
  // for what.
  const owners = Object.entries(DAEMON_METHODS).filter(([, { ask }]) => ask !== null);
  for (const [method, { ask }] of owners as [DaemonMethod, { ask: string }][]) {
    expect(await use(method)).toMatchObject({
      isError: true,
      answer: { code: 'forbidden', next: `Ask the owner to ${ask}.` },
    });
  }
  const refused = async (tool: string, args: object) => (await use(tool, { ...args })).answer;
  const release = { site: 'tidewell-plumbing', action: 'log', label: 'New', freezeActive: false };
  expect(await refused('release_manage', release)).toMatchObject({ code: 'forbidden' });
  // A missing argument is named by its field. With a wrong name, as `branch` below, the refusal
  // lists the names that the tool takes.
  expect(await refused('work_order_get', {})).toMatchObject({ details: { field: 'workOrderId' } });
  expect(await refused('work_order_submit', { workOrderId: 'wo_1', branch: 'new' })).toMatchObject({
    next: expect.stringContaining('takes workOrderId, branchName'),
  });
  expect(await refused('site_history', { site: 'nowhere' })).toMatchObject({ code: 'not_found' });
  expect(await refused('facts.upsert', {})).toMatchObject({ code: 'not_found' });
  // The input is 100,000 characters long and the refusal has to stay under 3,000, so it can't
  // simply repeat what it was given.
  const long = await refused('search_changes', { site: 'x'.repeat(100_000) });
  expect(JSON.stringify(long).length).toBeLessThan(3_000);

  // This agent may only read. Its refusal names the missing grant, which tells it that another
  // Work Order or other arguments would not help.
  const reader = await connectedAgent(world, 'Reader', ['read']);
  expect(
    (await reader.use('work_order_claim', { workOrderId: 'wo_1', action: 'claim' })).answer,
  ).toMatchObject({
    code: 'forbidden',
    details: { grant: 'write' },
  });
});

/**
 * The first message of the protocol's older versions, written out by hand so that tests can post
 * it without a client. Each post of it without a session id opens a new session.
 */
const GREETING = {
  jsonrpc: '2.0',
  id: 1,
  method: 'initialize',
  params: { protocolVersion: '2025-06-18', capabilities: {}, clientInfo: { name: 'raw', version: '1' } },
};

test.each(PROTOCOLS)('a revoked token ends at once what its agent has open (%j)', async (protocol) => {
  const world = await startWorld({ seeded: true });
  const { use, profile, token } = await connectedAgent(world, 'Waiter', ['read', 'write'], protocol);
  const other = await connectedAgent(world, 'Other');
  const [order] = (await use('work_order_list')).answer.workOrders;
  // Not awaited on purpose: this call has to be still open when the token is revoked below. The
  // status call after it shows that the agent can go on working meanwhile.
  const waiting = use('wait', { workOrderId: order.workOrderId });
  await use('status');
  const { mcpAddress } = await world.call('daemon.ping');
  const headers = {
    Authorization: `Bearer ${token}`,
    'Content-Type': 'application/json',
    Accept: 'application/json, text/event-stream',
  };
  const greet = () => fetch(mcpAddress!, { method: 'POST', headers, body: JSON.stringify(GREETING) });
  // More than a token may have open: only idle ones end for them.
  for (let count = 0; count < 55; count += 1) await (await greet()).text();
  expect(await other.use('status')).toMatchObject({ isError: false });
  await world.call('mcp.tokens.revoke', { profileId: profile.profile_id });
  // The open call gets a proper answer with a code instead of hanging. A new call fails earlier,
  // at the 401 of the endpoint, so the client throws and the message is that of the HTTP refusal.
  expect(await waiting).toMatchObject({ isError: true, answer: { code: 'unauthorized' } });
  await expect(use('status')).rejects.toThrow('token that is not revoked');
  expect(await other.use('status')).toMatchObject({ isError: false });
});

test('only programs of this computer that have a token get in', async () => {
  const world = await startWorld();
  const { token } = await connectedAgent(world, 'Codex');
  const { port } = new URL((await world.call('daemon.ping')).mcpAddress!);
  // Plain `request` sends path and headers just as given, which the cases with a foreign Host and
  // with the path `//` depend on. Without a body it is a GET, and `agent: false` gives each
  // request a connection of its own.
  const ask = async (path: string, headers: Record<string, string>, body?: object) => {
    const { promise, resolve, reject } = Promise.withResolvers<[number, string]>();
    const method = body ? 'POST' : 'GET';
    request({ host: '127.0.0.1', port, path, method, headers, agent: false }, async (response) =>
      resolve([response.statusCode!, await text(response)]),
    )
      .on('error', reject)
      .end(body && JSON.stringify(body));
    return promise;
  };
  const headers = {
    Authorization: `Bearer ${token}`,
    'Content-Type': 'application/json',
    Accept: 'application/json, text/event-stream',
  };
  const post = async (more: Record<string, string>) =>
    (await ask('/mcp', { ...headers, ...more }, GREETING))[0];
  // The greeting with nothing changed gets in, so each refusal below comes from the one or two
  // headers that differ.
  expect(await post({})).toBe(200);
  expect(await post({ Authorization: '' })).toBe(401);
  expect(await post({ Authorization: `Bearer ${token}x` })).toBe(401);
  // Origin and Host are checked before the token, hence 403 although the token is valid. 'null' is
  // what a browser sends for a page without an origin of its own, and it can post text/plain
  // without asking the server first.
  expect(await post({ Origin: 'https://pages.example' })).toBe(403);
  expect(await post({ Origin: 'null', 'Content-Type': 'text/plain' })).toBe(403);
  expect(await post({ Host: `pages.example:${port}` })).toBe(403);
  expect(await post({ 'Mcp-Session-Id': 'another' })).toBe(404);
  // A GET with a good token but no session has nothing to listen to.
  expect((await ask('/mcp', headers))[0]).toBe(405);

  // 32 times two characters makes the 64 hexadecimal ones that the endpoint insists on. No token
  // is sent: the proof is open to every program here, and only one that can read the secret can
  // check it.
  const nonce = 'ab'.repeat(32);
  const [status, body] = await ask(`/relay-proof?nonce=${nonce}`, {});
  const { ts, hmac } = JSON.parse(body);
  expect(status).toBe(200);
  expect(hmac).toBe(relayHmac(readRelaySecret(world.dataDir)!, nonce, ts));
  expect((await ask('/relay-proof?nonce=1', {}))[0]).toBe(400);
  // `//` can't be parsed as an address, so URL.parse gives null. That has to end as an unknown
  // path and not as an error of the service.
  expect((await ask('//', {}))[0]).toBe(404);
});

test('a port that is taken keeps agents out until it is free, and nothing else', async () => {
  const first = await startWorld();
  const { mcpPort } = first.service.context.runtime;
  const second = await startWorld({ mcpPort });
  expect(await second.call('daemon.status')).toMatchObject({ mcpAddress: null, mcpPort });
  await first.service.stop();
  // As long as the endpoint waits between two tries. The world's clock only starts the try; the
  // socket opens in real time, so the address is polled for.
  await second.clock.advance(15_000);
  await expect.poll(() => second.service.context.mcp.address).toContain(`:${mcpPort}/`);
});

test('agents read the views with SQL, page by page', async () => {
  const world = await startWorld({ seeded: true });
  const { client, use } = await connectedAgent(world, 'Analyst');
  const { contents } = await client.readResource({ uri: 'drumel://schema/views' });
  const { views } = JSON.parse((contents[0] as { text: string }).text);
  expect(views.map(({ view }: { view: string }) => view)).toEqual(ALLOWED_QUERY_VIEWS);

  // The column is renamed to see that `untrustedColumns` follows `name` to its new name, `title`.
  // The fixed order keeps the pages from overlapping.
  const sql = 'SELECT slug, name AS title FROM v_sites WHERE slug > ? ORDER BY slug';
  const first = (await use('query', { sql, params: ['b'], limit: 9 })).answer;
  expect(first).toMatchObject({ rowCount: 9, endedBy: 'limit', nextCursor: 9, untrustedColumns: ['title'] });
  // The cursor counts the rows already given: 16 match, the first page ends at 9, and this one
  // brings the other 7. The SQL and its parameters have to be the same again.
  const second = (await use('query', { sql, params: ['b'], cursor: first.nextCursor })).answer;
  expect(second).toMatchObject({ rowCount: 7, endedBy: 'end', nextCursor: null });
  // `sites` is a table and not one of the views, so it can't be read.
  expect((await use('query', { sql: 'SELECT * FROM sites' })).answer).toMatchObject({
    code: 'invalid_input',
  });
});
