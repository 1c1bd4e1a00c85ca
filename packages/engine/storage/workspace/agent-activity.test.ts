/*
 * Records agent events in a workspace store, then lists them, sums them up per profile and deletes
 * old ones. Event ids grow with each record and stand for age throughout, so the tests can name
 * survivors by number. Deletion keeps a given number of events of each sort, plus the calls on
 * which the profile summary rests. The last test puts a bound on its cost.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import {
  deleteOldAgentActivity,
  listAgentActivity,
  mcpProfileActivity,
  recordAgentActivity,
} from './agent-activity.ts';

test('activity is listed newest first, of one site or of all', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const event = { actorId: 'p', eventKind: 'note', summary: 'Done' };
  const [first, second, third] = [siteUid, null, siteUid].map((site) =>
    recordAgentActivity(store, { ...event, siteUid: site }),
  );
  expect(listAgentActivity(store)).toEqual([third, second, first]);
  // A limit below 1 is raised to 1, so one event comes back and not none.
  expect(listAgentActivity(store, { siteUid, limit: 0 })).toEqual([third]);
});

test('a profile was last used at any call, and first read at the first read that succeeded', () => {
  const store = workspaceStore();
  const call = (
    day: number,
    actorId: string,
    toolName: string,
    status: string,
    clientName: unknown = 'cli',
  ) => {
    const eventKind = status === 'ok' ? 'tool_call' : 'error';
    const payload = { status, clientName };
    const { id } = recordAgentActivity(store, { actorId, eventKind, toolName, summary: '', payload });
    // Recording stamps the present time; a readable day in its place lets the expected rows name
    // the call they come from.
    run(store.db, 'UPDATE agent_activity_events SET created_at = :day WHERE id = :id', {
      id,
      day: `day ${day}`,
    });
  };
  // Only events whose client name is a text count as MCP calls. This one has null, which the
  // default does not replace, so it is no first read although it succeeded.
  call(1, 'reader', 'sites', 'ok', null);
  call(2, 'reader', 'save', 'ok');
  call(3, 'reader', 'sites', 'error');
  call(4, 'reader', 'query', 'ok');
  call(5, 'reader', 'sites', 'ok');
  // A failed call still counts as use, which makes day 6 the last one.
  call(6, 'reader', 'save', 'error');
  call(7, 'writer', 'save', 'ok');
  call(8, 'stranger', 'sites', 'ok');
  const activity = mcpProfileActivity(store, ['reader', 'writer', 'idle'], ['sites', 'query']);
  // "idle" never called and "stranger" was not asked for, so neither has an entry. "writer" has no
  // successful read, hence the nulls.
  expect([...activity.values()]).toEqual([
    { actor_id: 'reader', last_used_at: 'day 6', first_read_at: 'day 4', first_read_tool: 'query' },
    { actor_id: 'writer', last_used_at: 'day 7', first_read_at: null, first_read_tool: null },
  ]);
  expect(mcpProfileActivity(store, [], ['sites'])).toEqual(new Map());
});

test('old events go, but not what a profile first read and last called', () => {
  const store = workspaceStore();
  const call = (actorId: string, toolName: string) => {
    const payload = { status: 'ok', clientName: 'cli' };
    recordAgentActivity(store, { actorId, eventKind: 'tool_call', toolName, summary: toolName, payload });
  };
  for (const toolName of ['save', 'sites', 'query', 'save', 'query']) call('idle', toolName);
  for (let count = 0; count < 4; count += 1) call('busy', 'save');
  const before = mcpProfileActivity(store, ['idle', 'busy'], ['sites', 'query']);
  expect(deleteOldAgentActivity(store, 2, ['sites', 'query'])).toBe(4);
  // Saves are events 1, 4 and 6 to 9, of which the newest two stay; reads are 2, 3 and 5, of which
  // 3 and 5 stay. Event 2 would go too, but it is the first read of "idle".
  expect(listAgentActivity(store).map(({ id }) => id)).toEqual([9, 8, 5, 3, 2]);
  expect(mcpProfileActivity(store, ['idle', 'busy'], ['sites', 'query'])).toEqual(before);
});

test("an agent's reads and refusals push out neither what it changed nor what the owner did", () => {
  const store = workspaceStore();
  const record = (actorId: string, eventKind: string, toolName: string) =>
    recordAgentActivity(store, { actorId, eventKind, toolName, summary: '' }).id;
  const kept = [record('owner', 'owner_act', 'sites.update'), record('p', 'tool_call', 'save')];
  for (let count = 0; count < 20; count += 1) record('p', 'tool_call', 'query');
  const refused = Array.from({ length: 20 }, () => record('p', 'error', 'save'));
  // Refusals share one sort with reads, even for a tool that changes something: 40 events, of
  // which 5 stay and 35 go. The owner's act and the successful save are each counted apart.
  expect(deleteOldAgentActivity(store, 5, ['query'])).toBe(35);
  expect(listAgentActivity(store).map(({ id }) => id)).toEqual([
    ...refused.slice(-5).reverse(),
    ...kept.reverse(),
  ]);
});

test('forgetting takes no time that anybody would notice, since the service answers nobody meanwhile', async () => {
  const store = workspaceStore();
  // Every third event is a save: 10,166 saves and 20,334 reads. Both sorts pass the limit of
  // 10,000, by 10,500 events together, less the few that are protected.
  run(
    store.db,
    `WITH RECURSIVE counted(number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM counted LIMIT 30500)
     INSERT INTO agent_activity_events (actor_id, event_kind, tool_name, summary, payload_json, created_at)
     SELECT 'p' || number % 5, 'tool_call', iif(number % 3 = 0, 'save', 'query'), '', '{"status":"ok","clientName":"cli"}', '' FROM counted`,
  );
  const forget = () => expect(deleteOldAgentActivity(store, 10_000, ['query'])).toBeGreaterThan(10_000);
  expect(await processorTime(forget)).toBeLessThan(1000);
});
