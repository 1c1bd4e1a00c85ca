/*
 * Checks what a service refuses, what it keeps and what damage it notices, inside the world that
 * startWorld sets up. Most tests go through world.call; the refusals go straight to the
 * dispatcher, so that the caller can be chosen, and the largest request goes over the socket
 * itself. A restart works on the same data folder, which shows what was really saved and lets a
 * test damage files in between.
 */
import { once } from 'node:events';
import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { encodeFrame, MAX_SOCKET_FRAME_BYTES } from '#engine/socket/wire-messages.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import { startWorld } from './world/world.ts';

test('what cannot be carried out is refused, each in its own way', async () => {
  const world = await startWorld();
  const { dispatcher } = world.service;
  const agent = { role: 'profile', profileId: 'p', name: 'Reader', grants: ['read'] } as const;
  // The columns are method, input, caller, code and details. The agent holds only the grant to
  // read, so it lacks the one for jobs.cancel, while backup.schedule is refused because it is the
  // owner's alone. Empty details match whatever details there are, so those rows check the code
  // only.
  const cases = [
    ['daemon.explode', undefined, OWNER_CALLER, 'unknown_call', {}],
    ['jobs.get', {}, OWNER_CALLER, 'invalid_input', { field: 'jobId' }],
    ['daemon.ping', {}, OWNER_CALLER, 'invalid_input', {}],
    ['backup.schedule', undefined, agent, 'forbidden', { reason: 'owner_only' }],
    ['jobs.cancel', { jobId: 'j' }, agent, 'forbidden', { reason: 'grant_missing' }],
  ] as const;
  for (const [method, input, caller, code, details] of cases) {
    await expect(dispatcher.dispatch(method, input, caller as never), method).rejects.toMatchObject({
      code,
      details,
    });
  }
});

test('a long call that was refused is asked anew once nothing is in its way', async () => {
  const { call } = await startWorld({ dueTasks: [] });
  const shop = { slug: 'shop', name: 'Shop', domain: '', url: 'shop.example' };
  const siteUid = (await call('sites.create', shop)).site.site_uid;
  // Both attempts send exactly the same input. The first fails while the site has no gscProperty,
  // and that refusal must not be remembered and given again as the answer to the second.
  const collect = () => call('runs.gscBackfill', { siteUid, async: true });
  await expect(collect()).rejects.toMatchObject({ code: 'conflict' });
  await call('sites.update', { siteUid, gscProperty: 'sc-domain:shop.example' });
  expect(await collect()).toMatchObject({ job: { kind: 'gsc_backfill' } });
});

test('what the owner sets is still set after a restart, and every screen is told', async () => {
  const world = await startWorld();
  await world.call('settings.setTheme', { theme: 'light' });
  // The event may arrive after the call has been answered, hence the poll.
  await expect
    .poll(() => world.events)
    .toContainEqual(expect.objectContaining({ type: 'invalidate', domain: 'policy' }));
  await world.restart();
  expect(await world.call('settings.get')).toMatchObject({ theme: 'light' });
});

test.each([
  ['control.db', 'middle'],
  ['dfs.db', 'middle'],
  ['gsc.db', 'end'],
])('%s, damaged at its %s while no service ran, is not worked with', async (name, place) => {
  const world = await startWorld();
  // Enough for the last page to have something to lose.
  world.service.context.stores.gsc.db.exec(`
    WITH RECURSIVE counted(number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM counted LIMIT 2000)
    INSERT INTO gsc_queries (query_text) SELECT 'plumber ' || number FROM counted`);
  await world.service.stop();
  const file = join(world.dataDir, name);
  const content = readFileSync(file);
  // SQLite files consist of whole pages whose size is a power of two from 512 bytes up, so a cut
  // of 1000 bytes leaves the last page incomplete. The other branch keeps the length and
  // overwrites 4096 bytes from the middle on.
  if (place === 'end') truncateSync(file, content.length - 1000);
  else writeFileSync(file, content.fill(7, content.length / 2, content.length / 2 + 4096));
  await expect(world.restart()).rejects.toMatchObject({ details: { reason: 'store_corrupt', file: name } });
});

test('nothing that a caller sends makes an answer too large, or the activity log unreadable', async () => {
  const { call, service } = await startWorld();
  const long = 'x'.repeat(3_000_000);
  const site = { slug: 'long', name: long, domain: 'example.com', url: 'https://example.com' };
  // The long text is also the name of an unknown field, which the message would repeat. It must be
  // cut to between 300 and 400 characters, without a line break.
  await expect(call('sites.create', { ...site, [long]: 1 })).rejects.toMatchObject({
    code: 'invalid_input',
    message: expect.stringMatching(/^.{300,400}$/),
  });
  await expect(call('sites.create', site)).rejects.toThrow('The name is too long');
  const { events } = await call('activity.list', {});
  // Both refusals are in the log, exactly two entries, and neither summary carries the three
  // million characters along.
  expect(events.map(({ summary }) => summary.length < 500)).toEqual([true, true]);

  // A refusal that repeats what was asked for, which itself just fits into a message.
  const socket = connect(service.socketPath);
  // The 100 bytes leave room for the rest of the JSON around the slug. An answer that repeated the
  // whole slug along with its own text could exceed the limit, so the refusal has to come back
  // shortened.
  const slug = 'x'.repeat(MAX_SOCKET_FRAME_BYTES - 100);
  socket.write(encodeFrame({ type: 'request', id: 1, method: 'sites.get', params: { slug } }).line);
  const [answer] = await once(createInterface(socket), 'line');
  socket.destroy();
  expect(JSON.parse(answer)).toMatchObject({ id: 1, ok: false, error: { code: 'invalid_input' } });
});
