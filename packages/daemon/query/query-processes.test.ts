import { expect, test } from 'vitest';
import { revokeProfile } from '#engine/storage/control/agent-profiles.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { startWorld } from '#test/world/world.ts';
import { QueryProcesses } from './query-processes.ts';

const ENDLESS = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT max(i) FROM n';

test('a page holds what an agent can take in, each value under a name of its own and as it is', async () => {
  const { call } = await startWorld();
  const ask = (sql: string, more: object = {}) => call('query.execute', { sql, ...more });
  const sql =
    "SELECT 1 AS a, 9007199254740993 AS a, 'b' || char(8203) || 'c' AS text, NULL AS none, 9e999 AS most";
  expect((await ask(sql)).rows).toEqual([
    { a: 1, 'a:2': '9007199254740993', text: 'bc', none: null, most: 'Infinity' },
  ]);
  const long = "SELECT value, printf('%020000d', 0) FROM json_each('[1,2,3,4,5]') WHERE value > ?";
  expect(await ask(long, { params: [0] })).toMatchObject({ rowCount: 3, endedBy: 'bytes', nextOffset: 3 });
  expect(await ask(long, { params: [0], offset: 3 })).toMatchObject({ rowCount: 2, endedBy: 'end' });
  await expect(ask("SELECT json_extract('x', '$')")).rejects.toMatchObject({ code: 'invalid_input' });
  await expect(ask('SELECT hex(zeroblob(4000000))')).rejects.toMatchObject({ code: 'invalid_input' });
});

test('a query that would fill the memory or the disk is stopped', async () => {
  const { call } = await startWorld();
  const sql = `
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n)
    SELECT i FROM n ORDER BY printf('%0100000d', i)`;
  await expect(call('query.execute', { sql })).rejects.toMatchObject({
    details: { reason: 'query_too_large' },
  });
});

test('a query that never ends is stopped, and others wait for its place', async () => {
  const { service } = await startWorld();
  const queries = new QueryProcesses(service.context.stores, service.context.stopping, 3_000);
  const endless = Array.from({ length: 3 }, () => queries.run({ sql: ENDLESS }));
  const next = queries.run({ sql: 'SELECT 1 AS one' });
  for (const { status, ...result } of await Promise.allSettled(endless)) {
    expect({ status, ...result }).toMatchObject({ status: 'rejected', reason: { code: 'timeout' } });
  }
  expect((await next).rows).toEqual([{ one: 1 }]);

  // An agent that asks without end leaves others their turn, and is through once its token is revoked.
  const ada = agentIn({ service }, 'Ada');
  const flood = Array.from({ length: 9 }, () => queries.run({ sql: ENDLESS }, ada.caller));
  const ended = Promise.allSettled(flood);
  const first = await Promise.race([
    queries.run({ sql: 'SELECT 1 AS one' }, agentIn({ service }, 'Ben').caller),
    ended,
  ]);
  expect(first).toMatchObject({ rowCount: 1 });
  revokeProfile(service.context.stores.control, ada.id);
  const reasons = (await ended).map((each) => each.status === 'rejected' && each.reason.code);
  expect(reasons).toEqual(['timeout', 'timeout', ...Array(7).fill('unauthorized')]);

  // One more than run at once.
  const cutShort = Array.from({ length: 4 }, () => service.context.queries.run({ sql: ENDLESS }));
  const [stopped] = await Promise.all([Promise.allSettled(cutShort), service.stop()]);
  expect(stopped).toMatchObject(stopped.map(() => ({ status: 'rejected', reason: { code: 'internal' } })));
});
