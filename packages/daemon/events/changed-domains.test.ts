import { setImmediate } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { Caller } from '../caller.ts';
import { StoreWork } from '../store-work/store-work.ts';
import { DOMAINS_BY_TABLE } from './changed-domains.ts';
import { EventHub } from './event-hub.ts';

test('knows every table of the four databases, and no other', async () => {
  const { stores } = (await startWorld()).service.context;
  const tables = [stores.control, stores.dfs, stores.gsc, stores.workspace].flatMap(({ db }) =>
    db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT GLOB 'sqlite_*'`).all(),
  );
  const names = new Set(tables.map(({ name }) => name));
  expect(Object.keys(DOMAINS_BY_TABLE).toSorted()).toEqual([...names].toSorted());
});

test('a write tells those screens that show it, and of which site it is', async () => {
  const { call, events, service } = await startWorld({ dueTasks: [] });
  const add = (slug: string) =>
    call('sites.create', { slug, name: slug, domain: '', url: `${slug}.example` });
  const siteUid = (await add('bakery')).site.site_uid;
  await add('cafe');

  /** What is told of a write before the next answer, apart from the activity log's own entry. */
  const toldOf = async <Answer>(write: Promise<Answer>): Promise<[Answer, unknown[]]> => {
    const answer = await write;
    await call('daemon.ping');
    const told = events
      .splice(0)
      .filter(({ type, domain }) => type === 'invalidate' && domain !== 'activity');
    return [answer, told.map((event) => [event.domain, event.siteUid])];
  };
  // Sorting the new sites' queries is told too.
  const areSorted = async () =>
    (await call('sites.list')).sites.every((site) => site.gsc_ruleset_hash !== null);
  await expect.poll(areSorted).toBe(true);
  await toldOf(call('daemon.ping'));

  const [{ location }, places] = await toldOf(call('locations.upsert', { siteUid, label: 'Shop' }));
  const [, placesAgain] = await toldOf(call('locations.delete', { id: location.id }));
  const ofPlaces = [
    ['sites', siteUid],
    ['ranks', siteUid],
  ];
  expect([places, placesAgain]).toEqual([ofPlaces, ofPlaces]);

  const [{ added }, queries] = await toldOf(
    call('trackedQueries.add', { siteUid, queries: ['bread'], kinds: ['serp_google'] }),
  );
  const { id } = added[0]!;
  const [, paused] = await toldOf(call('trackedQueries.update', { id, active: false }));
  const [, deleted] = await toldOf(call('trackedQueries.delete', { id }));
  expect([queries, paused, deleted]).toEqual(Array(3).fill([['ranks', siteUid]]));

  const [{ annotation }, note] = await toldOf(call('annotations.save', { siteUid, text: 'Closed' }));
  const [, noNote] = await toldOf(call('annotations.delete', { id: annotation.id }));
  const [, everySite] = await toldOf(call('annotations.save', { text: 'Core update' }));
  expect([note, noNote, everySite]).toEqual([
    [['timeline', siteUid]],
    [['timeline', siteUid]],
    [['timeline', undefined]],
  ]);

  const [, watch] = await toldOf(call('site.watchSave', { siteUid, kind: 'page', value: '/' }));
  expect(watch).toEqual([['sites', siteUid]]);

  const agent: Caller = { role: 'profile', profileId: 'p', name: 'Reader', grants: ['read'] };
  const [, read] = await toldOf(service.dispatcher.dispatch('sites.get', { siteUid }, agent));
  expect(read).toEqual([]);
});

test('what a thread writes is told of the site that it is written for', async () => {
  const { service } = await startWorld({ dueTasks: [] });
  const { stores } = service.context;
  const hub = new EventHub();
  const storeWork = new StoreWork(stores, hub);
  onTestFinished(() => storeWork.stop());
  const told: unknown[] = [];
  hub.listen(({ siteUid }) => told.push(siteUid));
  const at = '2026-12-08T00:00:00.000Z';
  for (const siteUid of [siteIn(stores.workspace), siteIn(stores.workspace)]) {
    await hub.concerning(siteUid, async () => {
      const property = 'sc-domain:bakery.example';
      const sourceId = await storeWork.write('useSearchProperty', { siteUid, property, at });
      await storeWork.write('markHistoryComplete', { sourceId, at });
    });
    await setImmediate();
    expect(new Set(told.splice(0))).toEqual(new Set([siteUid]));
  }
});

test('what a job changes again and again is told together, at the latest with its end', async () => {
  const hub = new EventHub();
  const told: unknown[] = [];
  hub.listen(({ domain }) => told.push(domain));
  await hub.duringJob(async () => {
    for (const _ of [1, 2, 3]) {
      hub.invalidate('timeline');
      await setImmediate();
    }
    expect(told).toEqual([]);
  });
  hub.invalidate('runs');
  await setImmediate();
  expect(told).toEqual(['timeline', 'runs']);
});
