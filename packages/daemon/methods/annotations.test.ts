import { expect, test } from 'vitest';
import type { DaemonEvent } from '#shared/daemon-event.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { AgentCaller } from '../caller.ts';

test('a note is dated today where its site is, and an edit keeps what it leaves out', async () => {
  const world = await startWorld();
  const { call, service } = world;
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { time_zone: 'Pacific/Kiritimati' });
  await world.clock.advance(12 * HOUR_MS);

  const { annotation: note } = await call('annotations.save', { siteUid, text: ' Phones down ' });
  expect(note).toMatchObject({
    date: '2026-12-09',
    text: 'Phones down',
    clientVisible: false,
    createdBy: 'owner',
  });
  const { annotation: edited } = await call('annotations.save', { id: note.id, clientVisible: true });
  expect(edited).toEqual({ ...note, clientVisible: true, updatedAt: edited.updatedAt });

  const everywhere = { siteUid: null, date: '2026-12-01', text: 'Core update' };
  const { annotation: shared } = await call('annotations.save', everywhere);
  const other = siteIn(workspace);
  const listed = async (filter: object) => (await call('annotations.list', filter)).annotations;
  expect(await listed({ siteUid })).toEqual([edited, shared]);
  expect(await listed({ siteUid: other })).toEqual([shared]);
  expect(await listed({ siteUid: null })).toEqual([shared]);
  expect(await listed({ from: '2026-12-02', to: '2026-12-31' })).toEqual([edited]);

  // A note taken off one site's timeline is news for every window, not only for the site it went to.
  world.events.length = 0;
  await call('annotations.save', { id: note.id, siteUid: other });
  const isForAll = ({ domain, siteUid }: DaemonEvent) => domain === 'timeline' && siteUid === undefined;
  await expect.poll(() => world.events.some(isForAll)).toBe(true);
  expect(await call('annotations.delete', { id: note.id })).toEqual({ deleted: true });
  expect(await call('annotations.delete', { id: note.id })).toEqual({ deleted: false });
});

test("an agent changes agents' notes, and none of the owner's", async () => {
  const { call, service } = await startWorld();
  const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Codex', grants: ['read', 'write'] };
  const asAgent = (note: object) => service.dispatcher.dispatch('annotations.save', note, agent);
  const { annotation: own } = await call('annotations.save', { siteUid: null, text: 'Phones down' });
  await expect(asAgent({ id: own.id, clientVisible: true })).rejects.toMatchObject({
    code: 'forbidden',
    details: { reason: 'owner_only' },
  });
  await asAgent({ siteUid: null, text: 'Core update' });
  const [agents] = (await call('annotations.list')).annotations.filter(({ id }) => id !== own.id);
  await asAgent({ id: agents!.id, text: 'Core update ended' });
  const { annotations } = await call('annotations.list');
  expect(annotations).toContainEqual(own);
  expect(annotations).toContainEqual(
    expect.objectContaining({ createdBy: 'Codex', text: 'Core update ended' }),
  );
});

test('a note that cannot be kept is refused', async () => {
  const { call } = await startWorld();
  const cases = [
    [{ text: ' ' }, 'invalid_input'],
    [{ text: 'x'.repeat(281) }, 'invalid_input'],
    [{ text: 'Sale', date: '2026-02-30' }, 'invalid_input'],
    [{ text: 'Sale', siteUid: 'gone' }, 'not_found'],
    [{ text: 'Sale', id: 7 }, 'not_found'],
  ] as const;
  for (const [note, code] of cases) {
    await expect(call('annotations.save', note), JSON.stringify(note)).rejects.toMatchObject({ code });
  }
  expect(await call('annotations.list')).toEqual({ annotations: [] });
});
