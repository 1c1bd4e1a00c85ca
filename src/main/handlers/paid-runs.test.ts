import { expect, test } from 'vitest';
import { askBridge } from '#test/support/ask-bridge.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';

test('the window pays for nothing but a price it has confirmed, and for that once', async () => {
  const world = await startWorld();
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { ask } = await askBridge(world);
  const { site_uid: siteUid } = await ask('sites.create', {
    name: 'Tidewell',
    domain: 'tidewell.example',
    url: 'https://tidewell.example/',
    monthly_budget_micros: 50_000,
  });
  const search = { siteUid, command: 'serp_aio', query: 'plumber geelong' } as const;
  const grid = { siteUid, command: 'maps_grid_7x7' } as const;
  const unpriced = 'A DataForSEO run spends money, so it starts from a price preview.';
  await expect(ask('runs.dfs', { ...search, dryRun: false })).rejects.toMatchObject({ message: unpriced });
  await expect(ask('runs.dfs', { ...grid, dryRun: false })).rejects.toMatchObject({ message: unpriced });
  await expect(ask('runs.dfs', grid)).rejects.toMatchObject({
    message: 'Choose the search query to run the Maps grid for.',
  });

  const look = { url: 'roofs.example', trade: 'Roofing', locality: 'Geelong', freeOnly: true };
  await expect(ask('prospect.audit', { ...look, dryRun: false })).rejects.toMatchObject({
    message: 'A prospect audit spends money, so it starts from a price preview.',
  });

  const price = await ask('runs.dfs', search);
  expect(price).toMatchObject({
    dryRun: true,
    job: null,
    estimatedMicros: 1_200,
    monthlyRemainingMicros: 50_000,
    allowed: true,
    preview: { payload: { kind: 'serp', loadAio: true, queries: [{ keyword: 'plumber geelong' }] } },
  });
  expect(provider.asked).toEqual([]);
  const { previewId } = price.preview!;
  const { job, deduplicated } = await ask('paid.confirm', { previewId });
  expect(deduplicated).toBe(false);
  expect((await ask('jobs.wait', { jobId: job.id, timeoutMs: 20_000 })).job.state).toBe('succeeded');
  expect(await ask('paid.confirm', { previewId })).toMatchObject({ deduplicated: true, job: { id: job.id } });
  expect(provider.book).toHaveLength(1);

  const collection = await ask('runs.dfs', { command: 'collect_pending', dryRun: false });
  expect(collection).toMatchObject({ dryRun: false, collectedCount: null, job: { kind: 'dfs_collect' } });
  const { job: collected } = await ask('jobs.wait', { jobId: collection.job!.id, timeoutMs: 20_000 });
  expect(collected.result).toMatchObject({ collectedTasks: 1 });

  await world.call('settings.updateSpendCaps', { runCapMicros: 1_199, dailyCapMicros: 0 });
  await ask('sites.update', { siteUid, monthly_budget_micros: 100 });
  const tooDear = await ask('runs.dfs', { ...search, query: 'gas fitter' });
  expect(tooDear).toMatchObject({ allowed: false, reason: 'Exceeds per-run spend cap.', runId: null });
  expect(tooDear.monthlyRemainingMicros).toBe(-500);
  await expect(ask('paid.confirm', { previewId: tooDear.preview!.previewId })).rejects.toThrow();
  expect(provider.book).toHaveLength(1);
});
