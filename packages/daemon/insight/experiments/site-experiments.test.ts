import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

const RELEASED = '2026-11-20';
const searches = (last: string, count: number, truncated?: string) => ({
  last,
  count,
  day: (date: string) => ({
    clicks: 9,
    pages: { '/menu': date > RELEASED ? 4 : 3, '/menu/lunch': 1, '/menus': 5 },
    truncated: date === truncated,
  }),
});

test('a hypothesis is kept with its release, and each comparison is told once its last day is final', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', searches('2026-12-03', 42));
  const log = (releaseDate: string, affectedPrefixes: string[] = []) =>
    createRelease(stores.workspace, { siteUid, releaseDate, label: 'New menu', affectedPrefixes });
  const { id: releaseId } = log(RELEASED, ['/menu']);
  log('soon');
  const newest = log('2026-11-29');

  const before = await call('site.experiments', { siteUid });
  expect(before).toMatchObject({ selected: { releaseId: newest.id, hypothesis: null }, releases: [{}, {}] });
  const { revision } = (await call('site.experiments', { siteUid, releaseId })).selected!;
  const save = (hypothesis: string | null, base = revision) =>
    call('site.experimentSave', { siteUid, releaseId, hypothesis, revision: base });
  const saved = await save(' More people find the menu. ');
  expect(saved.selected).toMatchObject({
    hypothesis: 'More people find the menu.',
    retrospective: true,
    scope: 'unfiltered',
    prefixes: ['/menu'],
    checkpoints: [
      { days: 7, state: 'ready', before: { clicks: 28 }, after: { clicks: 35, impressions: 490 } },
      { days: 14, state: 'waiting', after: { knownDays: 13, clicks: null }, otherReleases: 1 },
      { days: 28, state: 'waiting', readyDate: '2026-12-21' },
    ],
  });
  // The other window read the same, and would write over what it has never seen.
  await expect(save('Fewer calls.')).rejects.toMatchObject({ code: 'conflict' });

  const told = async () =>
    (await call('inbox.list', {})).items
      .filter(({ kind }) => kind === 'experiment_checkpoint')
      .map(({ action }) => action.target.focus)
      .sort();
  expect(await told()).toEqual([`experiment:${releaseId}:7`]);
  addSearchDays(stores, siteUid, 'https://north.example', searches('2026-12-04', 1));
  await expect.poll(told).toEqual([`experiment:${releaseId}:14`, `experiment:${releaseId}:7`]);
  // New figures change no revision, so a draft can still be saved.
  const later = await call('site.experiments', { siteUid });
  expect(later.selected).toMatchObject({ releaseId, revision: saved.selected!.revision });

  const { experiments, ...learned } = await call('site.learning', { siteUid });
  expect(learned).toMatchObject({ totalExperiments: 1, nextExperimentOffset: null });
  expect(experiments).toMatchObject([{ releaseId, grain: 'page', filterScope: 'unfiltered' }]);
  expect(JSON.stringify(experiments)).not.toContain('More people');

  writeTx(stores.workspace.db, () =>
    run(stores.workspace.db, `UPDATE site_releases SET affected_prefixes_json = '[]' WHERE id = :releaseId`, {
      releaseId,
    }),
  );
  const changed = await call('site.experiments', { siteUid, releaseId });
  expect(changed.selected!.checkpoints.map(({ state }) => state)).toEqual(['changed', 'changed', 'changed']);
  expect(await told()).toEqual([]);
  const removed = await save(null, saved.selected!.revision);
  expect(removed.selected).toMatchObject({ hypothesis: null, recordedAt: null, revision });
});

test.each([
  ['a day that Google cut short', { affectedPrefixes: ['/menu'] }, 'incomplete'],
  ['one without a row limit', {}, 'ready'],
  ['a merge that nobody has seen live', { detectionSource: 'pr_merge' as const }, 'awaiting_deployment'],
])('%s leaves the first comparison "%s"', async (_what, release, state) => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', searches('2026-12-04', 42, '2026-11-24'));
  createRelease(stores.workspace, { siteUid, releaseDate: RELEASED, label: 'Menu', ...release });
  const { selected } = await call('site.experiments', { siteUid });
  expect(selected!.checkpoints[0]!.state).toBe(state);
});
