import { expect, test } from 'vitest';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { jobTable } from '#test/support/job-table.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('past runs stand beside live jobs, and none goes on running after the service stopped', async () => {
  const waiting = Promise.withResolvers<object>();
  const world = await startWorld({ jobKinds: jobTable({ crawl: () => waiting.promise }) });
  const { stores } = world.service.context;
  const siteUid = siteIn(stores.workspace);
  const finished = startCollectionRun(stores.workspace, { siteUid, runKind: 'daily_free' });
  finishCollectionRun(stores.workspace, finished.id, { status: 'ok' });
  startCollectionRun(stores.workspace, { siteUid, runKind: 'full_audit' });
  startCollectionRun(stores.workspace, { siteUid: siteIn(stores.workspace), runKind: 'daily_free' });
  const list = async () => {
    const { runs, active } = await world.call('runs.list', { siteUid });
    return [runs.map(({ run_kind, status }) => `${run_kind} ${status}`), active.map(({ kind }) => kind)];
  };

  world.service.context.jobs.start('crawl', { payload: {} as never, actor: 'owner', siteUid });
  expect(await list()).toEqual([['full_audit running', 'daily_free ok'], ['crawl']]);
  waiting.resolve({});
  await world.restart();
  expect(await list()).toEqual([['full_audit failed', 'daily_free ok'], []]);
});
