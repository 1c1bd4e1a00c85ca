import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { restoreBackupToNewDirectory } from '#engine/backup/restore-backup.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { deleteJobs } from '#engine/storage/control/jobs.ts';
import { all, run } from '#engine/storage/query.ts';
import { listOpenDispatchIntents } from '#engine/storage/spend/dispatch-intents.ts';
import { listPendingTasks } from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { listSpendLedger } from '#engine/storage/spend/spend-ledger.ts';
import { todaySpendMicros } from '#engine/storage/spend/spend-sums.ts';
import { listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld, type World } from '#test/world/world.ts';
import type { Source } from '../collect/collector.ts';
import { saveSourceResult } from '../collect/source-result.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { collectPaidResults } from '../paid/collect/collect-results.ts';

async function startPaid(dueTasks: DueTask[] = []) {
  const world = await startWorld({ dueTasks });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { site } = await world.call('sites.create', {
    slug: 'tidewell',
    name: 'Tidewell',
    domain: 'tidewell.example',
    url: 'https://tidewell.example/',
  });
  const siteUid = site.site_uid;
  const price = async (queries: string[], more = {}) => {
    const { result } = await world.call('runs.dfs', { siteUid, action: 'serp', queries, ...more });
    return result!.preview!;
  };
  const confirm = async (previewId: string) => {
    const { job } = await world.call('paid.confirm', { previewId, async: true });
    return (await world.call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS })).job;
  };
  return { world, provider, siteUid, price, confirm };
}

const spent = ({ service }: World) => todaySpendMicros(service.context.stores.dfs);
const collect = ({ call }: World) => call('runs.dfs', { action: 'collect_pending' });

const page = [
  {
    type: 'ai_overview',
    items: [{ references: [{ domain: 'www.tidewell.example', url: 'https://www.tidewell.example/a' }] }],
  },
  {
    type: 'organic',
    rank_group: 1,
    rank_absolute: 2,
    domain: 'rival.example',
    url: 'https://rival.example/geelong/drains?page=2',
  },
  {
    type: 'organic',
    rank_group: 2,
    rank_absolute: 3,
    domain: 'www.tidewell.example',
    url: 'https://www.tidewell.example/',
  },
];

test('a priced search is sent once, charged to the micro-dollar and collected when it is ready', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  provider.pages.set('plumber geelong', page);
  provider.waits = 1;
  const preview = await price(['plumber geelong', '100%25 gas'], { loadAio: true });
  expect(preview).toMatchObject({ estimatedMicros: 2_400, caps: { exceeds: [] } });
  expect(provider.asked).toEqual([]);

  const other = new DaemonClient({ socketPath: world.service.socketPath });
  onTestFinished(() => other.close());
  const both = [world.client, other].map((client) =>
    client.call('paid.confirm', { previewId: preview.previewId, async: true }),
  );
  const [first, second] = await Promise.all(both);
  expect(first!.job.id).toBe(second!.job.id);
  expect([first!.deduplicated, second!.deduplicated].sort()).toEqual([false, true]);
  const job = await confirm(preview.previewId);
  expect(job).toMatchObject({ state: 'succeeded', result: { submittedTasks: 2, actualMicros: 2_400 } });
  expect(provider.book[1]!.posted.keyword).toBe('100%2525 gas');
  expect(spent(world)).toBe(provider.chargedMicros);
  expect((await collect(world)).result).toMatchObject({ collectedTasks: 0 });
  expect((await collect(world)).result).toMatchObject({ collectedTasks: 2, observationsRecorded: 2 });
  // There was no AI Overview in one of the two searches, and its price was returned.
  expect(spent(world)).toBe(1_800);
  expect(provider.chargedMicros).toBe(1_800);
  const ranks = listRankObservations(world.service.context.stores.workspace, siteUid);
  expect(ranks.find(({ query_text }) => query_text === 'plumber geelong')).toMatchObject({
    rank_pos: 2,
    aio_present: 1,
    aio_cited: 1,
    cost_micros: 1_200,
    reused_from_cache: 0,
    // The rival's page itself is visited later, and not only its home page.
    top3_competitors_json: expect.stringContaining('"https://rival.example/geelong/drains?page=2"'),
  });

  // Also when the service has started anew, and has forgotten the job.
  await world.restart();
  deleteJobs(world.service.context.stores.control, isoUtcNow(new Date(Date.now() + DAY_MS)));
  expect(await world.call('paid.confirm', { previewId: preview.previewId, async: true })).toMatchObject({
    deduplicated: true,
    job: { id: job.id, state: 'succeeded' },
  });
  expect(provider.book).toHaveLength(2);

  // What is known already costs nothing.
  const again = await price(['plumber geelong'], { loadAio: true });
  expect(again.estimatedMicros).toBe(0);
  expect(await confirm(again.previewId)).toMatchObject({ state: 'succeeded', result: { cacheHits: 1 } });
  expect(provider.book).toHaveLength(2);
});

test('a confirmation is refused once the price has lapsed, its inputs have changed or a cap is in the way', async () => {
  const { world, provider, siteUid, price } = await startPaid();
  const refusal = (previewId: string) =>
    world.call('paid.confirm', { previewId, async: true }).then(
      () => 'none',
      (error) => error.details.reason ?? error.code,
    );
  const lapsed = await price(['a']);
  await world.clock.advance(30 * MINUTE_MS);
  expect(await refusal(lapsed.previewId)).toBe('preview_expired');

  const changed = await price(['a']);
  await world.call('sites.update', { siteUid, domain: 'other.example' });
  expect(await refusal(changed.previewId)).toBe('preview_changed');

  const capped = await price(['a']);
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 599 });
  expect(await refusal(capped.previewId)).toBe('spend_cap');
  expect((await price(['a'])).caps.exceeds).toEqual(['daily']);
  expect(await refusal('preview_none')).toBe('not_found');
  const direct = world.call('runs.dfs', { siteUid, action: 'serp', queries: ['a'], dryRun: false });
  await expect(direct).rejects.toMatchObject({ code: 'invalid_input' });
  expect(provider.asked).toEqual([]);
  expect(spent(world)).toBe(0);
});

test('a price that lapsed is worked out anew, also under the idempotency key of the first', async () => {
  const { world, price, confirm } = await startPaid();
  const first = await price(['a'], { idempotencyKey: 'weekly-check' });
  await world.clock.advance(HOUR_MS);
  const second = await price(['a'], { idempotencyKey: 'weekly-check' });
  expect(second.previewId).not.toBe(first.previewId);
  expect(await confirm(second.previewId)).toMatchObject({ state: 'succeeded' });
});

test('a site that was left without a monthly cap is held by the others alone', async () => {
  const { world, siteUid, price, confirm } = await startPaid();
  await world.call('settings.updateSpendCaps', { defaultMonthlySiteCapMicros: 600 });
  await world.call('sites.update', { siteUid, monthlyBudgetMicros: null });
  const { previewId, caps } = await price(['a', 'b'], { mode: 'live' });
  expect(caps).toMatchObject({ siteMonthlyCapMicros: null, siteMonthlyRemainingMicros: null, exceeds: [] });
  expect(await confirm(previewId)).toMatchObject({ state: 'succeeded', result: { submittedTasks: 2 } });
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 4_000 });
  expect((await price(['c'])).caps.exceeds).toEqual(['daily']);
});

test('of two runs that fit under a cap only singly, one is sent', async () => {
  const { world, provider, price } = await startPaid();
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 1_000 });
  const previews = [await price(['a']), await price(['b'])];
  const started = await Promise.all(
    previews.map(({ previewId }) => world.call('paid.confirm', { previewId, async: true })),
  );
  const jobs = await Promise.all(
    started.map(({ job }) => world.call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS })),
  );
  expect(jobs.map(({ job }) => job.state).sort()).toEqual(['failed', 'succeeded']);
  expect(jobs.find(({ job }) => job.error)!.job.error!.code).toBe('spend_cap');
  expect(spent(world)).toBe(600);
  expect(provider.book).toHaveLength(1);
});

test('a batch of AI answers that a cap or the provider refuses leaves no trace among them', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const { call } = world;
  const priceBatch = async (prompts: string[], more = {}) =>
    (await call('visibility.runBatch', { siteUid, prompts, engines: ['gemini'], ...more })).result!.preview!;
  await confirm((await priceBatch(['Who?'], { isCostProofRun: true, samples: 1 })).previewId);
  await confirm((await priceBatch(['Who?'])).previewId);
  await collect(world);
  const { samples } = await call('visibility.list', { siteUid });
  expect(samples).toHaveLength(4);

  // Half of it is known already.
  const batch = await priceBatch(['Who?', 'When?']);
  await call('settings.updateSpendCaps', { dailyCapMicros: spent(world) + batch.estimatedMicros });
  const search = await price(['a']);
  const [, refused] = await Promise.all([search, batch].map(({ previewId }) => confirm(previewId)));
  expect(refused).toMatchObject({
    state: 'failed',
    error: { code: 'spend_cap', message: 'This run would go over a spend cap, so nothing was sent.' },
  });
  await collect(world);
  expect((await call('visibility.list', { siteUid })).samples).toEqual(samples);

  await call('settings.updateSpendCaps', { dailyCapMicros: 1_000_000 });
  provider.troubles.push('no money');
  const unpaid = await priceBatch(['Who?', 'When?']);
  expect(await confirm(unpaid.previewId)).toMatchObject({ state: 'failed' });
  await collect(world);
  expect((await call('visibility.list', { siteUid })).samples).toEqual(samples);
  // With money, it is a batch of both.
  await confirm((await priceBatch(['Who?', 'When?'])).previewId);
  await collect(world);
  expect((await call('visibility.list', { siteUid })).samples).toHaveLength(samples.length + 6);
});

test.each([
  ['answer lost', 2, 1_200],
  ['error without a word', 2, 1_200],
  ['lost before it arrived', 0, 0],
] as const)(
  'a request with "%s" counts at its estimate until it is looked up',
  async (trouble, booked, micros) => {
    const { world, provider, price, confirm } = await startPaid();
    provider.troubles.push(trouble);
    const preview = await price(['a', 'b']);
    expect(await confirm(preview.previewId)).toMatchObject({ state: 'failed' });
    expect(spent(world)).toBe(1_200);

    // Nothing is sent again while the provider may hold it.
    provider.hasList = false;
    const again = await price(['a', 'b']);
    expect(await confirm(again.previewId)).toMatchObject({ state: 'failed', error: { code: 'conflict' } });
    expect(provider.book).toHaveLength(booked);

    provider.hasList = true;
    await world.clock.advance(16 * MINUTE_MS);
    expect((await collect(world)).result).toMatchObject({ collectedTasks: booked });
    expect(spent(world)).toBe(micros);
    expect(provider.chargedMicros).toBe(micros);
    expect(listPendingTasks(world.service.context.stores.dfs)).toEqual([]);

    // By now what never arrived can be sent again, and the rest is known.
    const last = await price(['a', 'b']);
    expect(await confirm(last.previewId)).toMatchObject({ state: 'succeeded' });
    expect(provider.book).toHaveLength(2);
    await collect(world);
    expect(spent(world)).toBe(provider.chargedMicros);
  },
);

test('a request that found no way to the provider costs nothing, and can be sent again at once', async () => {
  const { world, provider, price, confirm } = await startPaid();
  world.internet.remove('api.dataforseo.com');
  world.internet.leads('api.dataforseo.com', '93.184.215.14');
  expect(await confirm((await price(['a'])).previewId)).toMatchObject({
    state: 'failed',
    error: { message: 'api.dataforseo.com refused the connection.' },
  });
  expect(provider.asked).toEqual([]);
  expect(spent(world)).toBe(0);
  expect(listPendingTasks(world.service.context.stores.dfs)).toEqual([]);
});

test.each([-5, 0, 5])('a lost answer is found where the provider is %i hours ahead', async (hours) => {
  const { world, provider, price, confirm } = await startPaid();
  provider.aheadMs = hours * HOUR_MS;
  provider.troubles.push('answer lost');
  expect(await confirm((await price(['a'])).previewId)).toMatchObject({ state: 'failed' });
  await world.clock.advance(16 * MINUTE_MS);
  expect((await collect(world)).result).toMatchObject({ collectedTasks: 1 });
  expect(provider.asked.filter((path) => path === 'serp/id_list')).toHaveLength(hours === 0 ? 1 : 2);
});

test('a request that was lost while the clock was a year ahead is looked up soon after it is set right', async () => {
  const { world, provider, price, confirm } = await startPaid();
  const today = new Date();
  world.clock.set(new Date(today.getTime() + 365 * DAY_MS));
  provider.troubles.push('lost before it arrived');
  expect(await confirm((await price(['a'])).previewId)).toMatchObject({ state: 'failed' });
  world.clock.set(today);
  await collect(world);
  await world.clock.advance(16 * MINUTE_MS);
  expect(await confirm((await price(['a'])).previewId)).toMatchObject({ state: 'succeeded' });
  expect(provider.book).toHaveLength(1);
});

test('a live request that nobody can tell of any more is cleared by the owner once its hold has ended', async () => {
  const { world, provider, price, confirm } = await startPaid();
  const { call, clock } = world;
  provider.hasList = false;
  provider.troubles.push('answer lost');
  expect(await confirm((await price(['a'], { mode: 'live' })).previewId)).toMatchObject({
    error: { next: expect.stringContaining('Running it again is charged again.') },
  });
  const heldUntil = isoUtcNow(new Date(Date.now() + DAY_MS));
  const { estimates } = await call('spend.estimates');
  expect(estimates).toMatchObject([{ waitingForPickup: true, heldUntil }]);
  const { ledgerId } = estimates[0]!;
  const clear = () => call('spend.clearEstimate', { ledgerId });
  await expect(clear()).rejects.toMatchObject({ code: 'conflict', details: { heldUntil } });

  await clock.advance(DAY_MS);
  // By then it may also have been bought again.
  expect(await confirm((await price(['a'], { mode: 'live' })).previewId)).toMatchObject({
    state: 'succeeded',
  });
  expect(await call('spend.estimates')).toMatchObject({ estimates: [{ ledgerId, waitingForPickup: false }] });
  expect(await clear()).toMatchObject({ cleared: true, clearedMicros: 2_000 });
  expect(spent(world)).toBe(2_000);
});

test('a confirmed price is never forgotten, though later prices no longer look through it', async () => {
  const { world, provider, price, confirm } = await startPaid();
  const { db } = world.service.context.stores.control;
  const { previewId } = await price(['a']);
  await confirm(previewId);
  const keys = () =>
    all<{ key: string }>(db, `SELECT key FROM service_config WHERE key LIKE 'paid.preview.%'`);
  const own = [{ key: `paid.preview.confirmed.${previewId}` }];
  expect(keys()).toEqual(own);
  // As it was stored before it had a key of its own.
  run(db, `UPDATE service_config SET key = replace(key, 'confirmed.', '')`);
  expect(await confirm(previewId)).toMatchObject({ state: 'succeeded' });
  run(db, `UPDATE service_config SET key = replace(key, 'confirmed.', '')`);
  await world.clock.advance(2 * DAY_MS);
  await price(['b']);
  expect(keys()).toEqual(expect.arrayContaining(own));
  expect(keys()).toHaveLength(2);
  expect(await confirm(previewId)).toMatchObject({ state: 'succeeded' });
  expect(provider.book).toHaveLength(1);
});

test('a result that comes while a backup is made is there after a restore, without a login too', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const queries = Array.from({ length: 20 }, (_, index) => `plumber ${index}`);
  await confirm((await price(queries)).previewId);
  const outputPath = join(temporaryFolder(), 'today.drumel-backup');
  const passphrase = 'seven words that only the owner knows';
  const begun = world.call('backup.export', { outputPath, passphrase });
  await collect(world);
  await begun;
  const targetDir = join(temporaryFolder(), 'restored');
  await restoreBackupToNewDirectory({ archivePath: outputPath, passphrase, targetDir });
  const restored = await startWorld({ dataDir: targetDir, dueTasks: [collectPaidResults] });
  const { dfs, workspace } = restored.service.context.stores;
  await restored.call('runs.runDue');
  // What hadn't come by then can still be asked for.
  const waiting = listPendingTasks(dfs).length;
  expect(listRankObservations(workspace, siteUid).length + waiting).toBe(queries.length);
  expect(provider.book).toHaveLength(queries.length);
});

test('an error inside a success is charged nothing, and a live answer that got lost is charged once', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  provider.troubles.push('one task refused');
  const partly = await price(['a', 'b']);
  expect(await confirm(partly.previewId)).toMatchObject({ result: { submittedTasks: 1, actualMicros: 600 } });
  const { items } = await world.call('inbox.list');
  expect(items[0]!.detail).toMatch(/^1 of 2 requests brought nothing\. DataForSEO answered 40501: Invalid/);

  // One refusal of several live searches keeps none of the others back.
  provider.troubles.push('one task refused');
  const live = await price(['x', 'y'], { mode: 'live' });
  expect(await confirm(live.previewId)).toMatchObject({ result: { submittedTasks: 1, actualMicros: 2_000 } });
  const before = spent(world);

  provider.troubles.push('answer lost');
  const { result } = await world.call('runs.dfs', {
    siteUid,
    action: 'keywords',
    keywords: ['A  b', 'unknown c'],
  });
  expect(result!.estimatedMicros).toBe(12_240);
  expect(await confirm(result!.preview!.previewId)).toMatchObject({ state: 'failed' });
  expect(spent(world)).toBe(before + 12_240);
  await collect(world);
  expect(spent(world)).toBe(before + 12_120);
  expect(provider.chargedMicros).toBe(before + 12_120);

  await world.call('sites.update', { siteUid, monthlyBudgetMicros: 38_756 });
  const links = await world.call('runs.dfs', { siteUid, action: 'backlinks' });
  expect(await confirm(links.result!.preview!.previewId)).toMatchObject({
    result: { observationsRecorded: 3 },
  });
  const over = await price(['c']);
  expect(over.caps.exceeds).toEqual(['site_monthly']);
  await world.call('sites.update', { siteUid, monthlyBudgetMicros: null });

  provider.troubles.push('no money');
  const poor = await price(['c', 'd'], { mode: 'live' });
  expect(await confirm(poor.previewId)).toMatchObject({
    state: 'failed',
    error: { message: expect.stringContaining('balance') },
  });
  expect(provider.troubles).toEqual([]);
  expect(spent(world)).toBe(provider.chargedMicros);
  expect(listSpendLedger(world.service.context.stores.dfs)[0]).toMatchObject({ status: 'error' });
});

test('what one account bought is neither forgotten nor bought again while another login is saved', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const logIn = async (login: string) => {
    provider.login = `${login}:api-password`;
    await world.secrets.save('dataforseo', JSON.stringify({ login, password: 'api-password' }));
  };
  await confirm((await price(['arrived'])).previewId);
  provider.troubles.push('answer lost');
  await confirm((await price(['lost'])).previewId);
  await logIn('other@example.com');
  await world.clock.advance(20 * MINUTE_MS);
  await collect(world);
  expect(spent(world)).toBe(provider.chargedMicros);
  expect(await confirm((await price(['arrived', 'lost'])).previewId)).toMatchObject({ state: 'failed' });
  expect(provider.book).toHaveLength(2);

  await logIn('owner@example.com');
  await collect(world);
  const ranks = listRankObservations(world.service.context.stores.workspace, siteUid);
  expect(ranks.map(({ query_text }) => query_text).sort()).toEqual(['arrived', 'lost']);
  expect(spent(world)).toBe(1_200);
});

test('results that never come through keep no other back, and what is returned days later is noticed', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const found = () =>
    listRankObservations(world.service.context.stores.workspace, siteUid).map(({ query_text }) => query_text);
  const stuck = ['a', 'b', 'c'];
  await confirm((await price([...stuck, 'last'], { loadAio: true })).previewId);
  for (const query of stuck) provider.stuck.add(query);
  await world.clock.advance(3 * DAY_MS);
  expect(await collect(world)).toMatchObject({ job: { state: 'failed' } });
  expect(found()).toEqual(['last']);

  provider.stuck.clear();
  await collect(world);
  expect(found().sort()).toEqual([...stuck, 'last']);
  const [bought] = listSpendLedger(world.service.context.stores.dfs);
  expect(bought).toMatchObject({ actual_micros: 2_400 });
  expect(provider.chargedMicros).toBe(2_400);
});

test('money that is returned after a result was stored is taken off the search that it was paid for', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  provider.pages.set('a', page);
  await confirm((await price(['a'], { loadAio: true })).previewId);
  await collect(world);
  const cost = async () =>
    (await world.call('site.aiVisibility', { siteUid })).serpObservations[0]!.cost_micros;
  expect([await cost(), spent(world)]).toEqual([1_200, 1_200]);
  provider.book[0]!.micros = 600;
  await collect(world);
  expect([await cost(), spent(world)]).toEqual([600, 600]);
});

test('a result that two sites wait for still comes when the one that it was bought for is removed', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const { call } = world;
  const { site } = await call('sites.create', {
    ...{ slug: 'rival', name: 'Rival', domain: 'rival.example', url: 'https://rival.example/' },
  });
  provider.pages.set('plumber geelong', page);
  await confirm((await price(['plumber geelong'])).previewId);
  const second = await price(['plumber geelong'], { siteUid: site.site_uid });
  expect(second.estimatedMicros).toBe(0);
  await confirm(second.previewId);
  await call('sites.delete', { siteUid, confirm: 'purge tidewell', linksRemovedByOwner: true });
  expect((await collect(world)).result).toMatchObject({ collectedTasks: 1, observationsRecorded: 1 });
  const ranks = listRankObservations(world.service.context.stores.workspace, site.site_uid);
  expect(ranks).toMatchObject([{ query_text: 'plumber geelong', rank_pos: 1 }]);
  expect(provider.book).toHaveLength(1);
  // Who stands beside it there is news to the second site, though it paid nothing.
  const { rivals } = await call('site.rivalMonitor', { siteUid: site.site_uid });
  expect(rivals.map(({ domain }) => domain)).toEqual(['tidewell.example']);
});

test('a search whose answer got lost is no longer held back once the site that it was for is removed', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const { call } = world;
  const { site } = await call('sites.create', {
    ...{ slug: 'rival', name: 'Rival', domain: 'rival.example', url: 'https://rival.example/' },
  });
  const checkForRival = async () =>
    confirm((await price(['plumber geelong'], { siteUid: site.site_uid })).previewId);
  await checkForRival();
  await collect(world);
  await world.clock.advance(2 * DAY_MS);
  provider.troubles.push('lost before it arrived');
  await confirm((await price(['plumber geelong'])).previewId);
  expect(await checkForRival()).toMatchObject({ state: 'failed', error: { code: 'conflict' } });
  await call('sites.delete', { siteUid, confirm: 'purge tidewell', linksRemovedByOwner: true });
  expect(await checkForRival()).toMatchObject({ state: 'succeeded' });
  expect(provider.book).toHaveLength(2);
});

test('a search that differs from one that was bought only in capitals is known', async () => {
  const { price, confirm } = await startPaid();
  await confirm((await price(['Plumber  Geelong', 'drains OR gutters'])).previewId);
  expect(await price(['plumber geelong'])).toMatchObject({ estimatedMicros: 0 });
  expect(await price(['drains or gutters'])).toMatchObject({ estimatedMicros: 600 });
});

test('a search that is tracked anew with other capitals is compared with what was found before', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call, clock } = world;
  const results = (...hosts: string[]) =>
    hosts.map((domain, at) => ({
      type: 'organic',
      rank_group: at + 1,
      domain,
      url: `https://${domain}/${at}`,
    }));
  const own = 'www.tidewell.example';
  // The site's own other pages are no rivals, and take no rival's place.
  provider.pages.set('plumber', results(own, own, own, own, 'rival.example'));
  provider.pages.set('Plumber', results('rival.example', own));
  // The last one is answered from what the one before had bought.
  for (const query of ['plumber', 'Plumber', 'PLUMBER']) {
    const { added } = await call('trackedQueries.add', { siteUid, kinds: ['serp_google'], queries: [query] });
    const { result } = await call('runs.dfs', { siteUid, action: 'serp', mode: 'live' });
    await confirm(result!.preview!.previewId);
    await call('trackedQueries.delete', { id: added[0]!.id });
    if (query === 'plumber') await clock.advance(40 * DAY_MS);
  }
  const { serpObservations } = await call('site.aiVisibility', { siteUid });
  expect(serpObservations).toMatchObject([{ query_text: 'PLUMBER', rank_pos: 2 }]);
  const { rivals } = await call('site.rivalMonitor', { siteUid });
  expect(rivals).toMatchObject([
    { domain: 'rival.example', changes: 1, ranks: [{ previous: 5, current: 1 }] },
  ]);
});

test('one search from two cities is two checks, each compared with itself alone', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call, clock } = world;
  for (const locationCode of [1000286, 1000567]) {
    await call('trackedQueries.add', {
      ...{ siteUid, kinds: ['serp_google'], queries: ['plumber'], locationCode },
    });
  }
  const rivalOf = { 1000286: 'north.example', 1000567: 'south.example' };
  provider.pages.set('plumber', ({ location_code: code }) => {
    const domain = rivalOf[code as keyof typeof rivalOf];
    return [{ type: 'organic', rank_group: 1, domain, url: `https://${domain}/` }];
  });
  for (let check = 0; check < 2; check += 1) {
    const { result } = await call('runs.dfs', { siteUid, action: 'serp' });
    expect(result!.estimatedMicros).toBe(1_200);
    await confirm(result!.preview!.previewId);
    await collect(world);
    await clock.advance(2 * DAY_MS);
  }
  expect((await call('site.aiVisibility', { siteUid })).serpObservations).toHaveLength(2);
  const { rivals } = await call('site.rivalMonitor', { siteUid });
  expect(rivals.map(({ domain, changes }) => [domain, changes]).sort()).toEqual([
    ['north.example', 0],
    ['south.example', 0],
  ]);
});

test('a search is compared with none from where the site was searched before, until it is searched from there again', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call, clock } = world;
  await call('trackedQueries.add', { siteUid, kinds: ['serp_google'], queries: ['plumber'] });
  let place = 0;
  provider.pages.set('plumber', () => {
    place += 1;
    return [{ type: 'organic', rank_group: place, domain: 'rival.example', url: 'https://rival.example/' }];
  });
  const ranks = async () => {
    const { rivals } = await call('site.rivalMonitor', { siteUid });
    return rivals[0]!.ranks.map(({ previous, current }) => [previous, current]);
  };
  for (const [defaultLocationCode, seen] of [
    [2036, [[null, 1]]],
    [
      1000567,
      [
        [null, 2],
        [null, 1],
      ],
    ],
    [
      2036,
      [
        [1, 3],
        [null, 2],
      ],
    ],
  ] as const) {
    await call('sites.update', { siteUid, defaultLocationCode });
    const { result } = await call('runs.dfs', { siteUid, action: 'serp', mode: 'live' });
    await confirm(result!.preview!.previewId);
    expect(await ranks()).toEqual(seen);
    await clock.advance(40 * DAY_MS);
  }
});

test('a result that was paid for and never comes is told of until the next paid check', async () => {
  const { world, provider, siteUid, price, confirm } = await startPaid();
  const { context } = world.service;
  for (const query of ['b', 'c']) provider.failing.add(query);
  provider.stuck.add('c');
  expect(await confirm((await price(['a', 'b', 'c'])).previewId)).toMatchObject({ state: 'succeeded' });
  await collect(world);
  await world.clock.advance(MINUTE_MS);
  // Whatever the free sources have says nothing of it.
  const site = getSite(context.stores.workspace, siteUid)!;
  const searches = { name: 'Search Console', setting: 'gsc_property' } as Source;
  saveSourceResult(context, site, searches, { got: 'Everything', missing: [] }, null);
  const gaps = async () =>
    (await world.call('inbox.list')).items
      .filter(({ kind }) => kind === 'run_failed')
      .map(({ detail }) => detail);
  expect(await gaps()).toEqual([
    '1 result that was paid for never came. DataForSEO answered 40101: Internal SE Error.',
  ]);
  provider.stuck.clear();
  await collect(world);
  expect(await gaps()).toEqual([expect.stringMatching(/^2 results that were paid for never came/)]);
  await collect(world);
  provider.failing.clear();
  await confirm((await price(['b'])).previewId);
  expect(await gaps()).toEqual([]);
  await collect(world);
  expect(await gaps()).toEqual([]);
});

test('money that was set aside for a request nobody knows of any more is shown, though nothing else is open', async () => {
  const { world } = await startPaid([collectPaidResults]);
  const { call, clock, service } = world;
  const request = { command: 'serp', endpoint: 'serp/google/organic/task_post', estimatedMicros: 600 };
  const ledgerId = reserveSpend(service.context.stores.dfs, request);
  await clock.advance(2 * HOUR_MS);
  await expect
    .poll(async () => (await call('spend.estimates')).estimates)
    .toMatchObject([{ ledgerId, waitingForPickup: false }]);
  expect(await call('spend.clearEstimate', { ledgerId })).toMatchObject({ clearedMicros: 600 });
});

test('search volumes that two sites asked for stay when the one that they were bought for is removed', async () => {
  const { world, siteUid, confirm } = await startPaid();
  const { call } = world;
  const { site } = await call('sites.create', {
    ...{ slug: 'rival', name: 'Rival', domain: 'rival.example', url: 'https://rival.example/' },
  });
  const priceVolumes = async (of: string, keywords: string[]) =>
    (await call('runs.dfs', { siteUid: of, action: 'keywords', keywords })).result!.preview!;
  await confirm((await priceVolumes(siteUid, ['Drains', 'plumber'])).previewId);
  expect(await priceVolumes(site.site_uid, ['drains'])).toMatchObject({ estimatedMicros: 0 });
  await call('sites.delete', { siteUid, confirm: 'purge tidewell', linksRemovedByOwner: true });
  // Only the other is news again.
  expect((await priceVolumes(site.site_uid, ['drains', 'plumber'])).payload).toMatchObject({
    keywords: ['plumber'],
  });
});

test('an agent reads the figures that it bought, and those that were known before', async () => {
  const { world } = await startPaid();
  const { use } = await connectedAgent(world, 'Buyer');
  const price = async (run: object) => (await use('dfs_run', { site: 'tidewell', ...run })).answer.result;
  const buy = async (run: object) => {
    const { preview } = await price(run);
    const { answer } = await use('paid_confirm', { previewId: preview.previewId });
    return { previewId: preview.previewId, details: answer.job.result.details };
  };
  const volumes = (...keywords: string[]) => ({ action: 'keywords', keywords });
  const drains = ['drains', 2900, 23, 14.2, 'transactional', '2026-12-07'];
  const nothing = ['unknown', null, null, null, null, '2026-12-07'];

  expect((await price(volumes('Drains', 'unknown'))).details).toEqual({});
  const bought = await buy(volumes('Drains', 'unknown'));
  expect(bought.details).toMatchObject({ locationCode: 2036, rows: [drains, nothing] });
  expect((await price(volumes('plumber', 'drains'))).details.rows).toEqual([drains]);
  const links = { rank: 120, backlinks: 340, referringDomains: 41, collectedOn: '2026-12-07' };
  expect((await buy({ action: 'backlinks' })).details).toMatchObject(links);
  expect((await price({ action: 'backlinks' })).details).toEqual(links);

  const many = Array.from({ length: 700 }, (_, number) => `emergency plumber geelong ${number}`);
  const { details } = await buy(volumes(...many));
  expect(details.rows).toHaveLength(700);
  expect(JSON.stringify(details).length).toBeLessThan(60_000);
  // What is kept for good is only that they were bought.
  deleteJobs(world.service.context.stores.control, '2027-01-01');
  const { job } = await world.call('paid.confirm', { previewId: bought.previewId });
  expect(job.result!.details).toEqual({ unansweredTasks: 0, refusedTasks: 0 });
});

test('a result that could not be stored keeps no other back, and is stored later', async () => {
  const { world, siteUid, price, confirm } = await startPaid();
  const { workspace } = world.service.context.stores;
  const found = () => listRankObservations(workspace, siteUid).map(({ query_text }) => query_text);
  workspace.db.exec(`CREATE TEMP TRIGGER refusal BEFORE INSERT ON main.rank_observations
    WHEN new.query_text = 'a' BEGIN SELECT raise(ABORT, 'refused'); END`);
  const job = await confirm((await price(['a', 'b'], { mode: 'live' })).previewId);
  expect(job).toMatchObject({ state: 'succeeded', result: { submittedTasks: 2, observationsRecorded: 1 } });
  expect(found()).toEqual(['b']);
  workspace.db.exec('DROP TRIGGER refusal');
  await collect(world);
  expect(found().sort()).toEqual(['a', 'b']);
});

test('a run stops where the provider charges more than was known and the rest would go over a cap', async () => {
  const { world, provider, price, confirm } = await startPaid();
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 10_000 });
  provider.dearness = 3;
  const job = await confirm((await price(['a', 'b', 'c', 'd'], { mode: 'live' })).previewId);
  expect(job).toMatchObject({ state: 'failed', error: { code: 'spend_cap' } });
  expect(provider.book).toHaveLength(1);
  expect(spent(world)).toBe(6_000);
  // The others were let go of, and can be bought once there is room.
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 100_000 });
  await confirm((await price(['a', 'b', 'c', 'd'], { mode: 'live' })).previewId);
  expect(provider.book.map(({ posted }) => posted.keyword)).toEqual(['a', 'b', 'c', 'd']);
  expect(spent(world)).toBe(provider.chargedMicros);
});

test('what a run had yet to send when the disk was full can be bought as soon as there is room', async () => {
  const { world, provider, price, confirm } = await startPaid();
  const { db } = world.service.context.stores.dfs;
  provider.at = (moment) => {
    if (moment !== 'booked' || provider.book.length > 1) return;
    db.exec(`CREATE TEMP TRIGGER full BEFORE UPDATE OF context_json ON main.dfs_dispatch_intents
      BEGIN SELECT raise(ABORT, 'database or disk is full'); END`);
  };
  const queries = ['a', 'b', 'c'];
  expect(await confirm((await price(queries, { mode: 'live' })).previewId)).toMatchObject({
    state: 'failed',
  });
  expect(provider.book).toHaveLength(1);

  db.exec('DROP TRIGGER full');
  const rest = await price(queries, { mode: 'live' });
  expect(await confirm(rest.previewId)).toMatchObject({ state: 'succeeded', result: { submittedTasks: 2 } });
  expect(provider.book.map(({ posted }) => posted.keyword)).toEqual(queries);
  expect(spent(world)).toBe(provider.chargedMicros);
});

test('a live answer that finds the disk full is kept until there is room', async () => {
  const { world, provider, siteUid, price } = await startPaid();
  const { dfs, workspace } = world.service.context.stores;
  const limit = (pages: number) => dfs.db.exec(`PRAGMA max_page_count = ${pages}`);
  provider.pages.set('a', [{ type: 'organic', rank_group: 1, title: 'x'.repeat(100_000) }]);
  provider.at = (moment) => {
    if (moment === 'booked') limit(1);
  };
  const { previewId } = await price(['a'], { mode: 'live' });
  const { job } = await world.call('paid.confirm', { previewId, async: true });
  const progress = async () => (await world.call('jobs.get', { jobId: job.id })).job.progress;
  await expect.poll(progress).toMatchObject({ label: 'Waiting for room on the drive' });

  limit(1_000_000);
  await world.clock.advance(5_000);
  expect(await world.call('paid.confirm', { previewId })).toMatchObject({ job: { state: 'succeeded' } });
  expect(listRankObservations(workspace, siteUid)).toHaveLength(1);
  expect(spent(world)).toBe(provider.chargedMicros);
});

test('a request that waited behind slow ones is in doubt from when it leaves', async () => {
  const { world, provider, price } = await startPaid();
  const { dfs } = world.service.context.stores;
  const ages: number[] = [];
  provider.at = async (moment) => {
    if (moment === 'booked') await world.clock.advance(2 * MINUTE_MS);
    if (moment !== 'received') return;
    const sentAt = listOpenDispatchIntents(dfs).map(({ updated_at }) => Date.parse(updated_at));
    ages.push(Date.now() - Math.max(...sentAt));
  };
  const { previewId } = await price(['a', 'b', 'c'], { mode: 'live' });
  await world.call('paid.confirm', { previewId });
  expect(ages).toHaveLength(3);
  expect(Math.max(...ages)).toBeLessThan(MINUTE_MS);
});

test('a search is priced as the saved account pays for it', async () => {
  const { world, provider, price, confirm } = await startPaid();
  provider.dearness = 2;
  const [login, password] = provider.login.split(':') as [string, string];
  await world.call('auth.saveDfsCredentials', { login, password });
  await expect.poll(async () => (await price(['a'], { loadAio: true })).estimatedMicros).toBe(2_400);
  const { previewId, estimatedMicros } = await price(['a']);
  expect(await confirm(previewId)).toMatchObject({ result: { actualMicros: estimatedMicros } });

  const other = { login: 'other@example.com', password };
  await expect(world.call('auth.saveDfsCredentials', other)).rejects.toThrow(/does not accept this login/);
  expect((await price(['b'])).estimatedMicros).toBe(1_200);
  provider.login = `${other.login}:${password}`;
  provider.at = () => Promise.reject(new Error('The account can’t be read.'));
  await world.call('auth.saveDfsCredentials', other);
  expect((await price(['b'])).estimatedMicros).toBe(600);
});

test('an account that answers only once another is saved sets no prices for that one', async () => {
  const { world, provider, price } = await startPaid();
  provider.dearness = 2;
  const asked = Promise.withResolvers<void>();
  const isReplaced = Promise.withResolvers<void>();
  provider.at = (moment) => {
    if (moment !== 'asked for the account') return;
    provider.at = () => {};
    asked.resolve();
    return isReplaced.promise;
  };
  const answer = world.call('runs.dfs', { action: 'user_data' });
  await asked.promise;
  provider.dearness = 1;
  provider.login = 'other@example.com:other';
  await world.call('auth.saveDfsCredentials', { login: 'other@example.com', password: 'other' });
  isReplaced.resolve();
  expect(await answer).toMatchObject({ result: { details: { ownPrices: false } } });
  expect((await price(['a'])).estimatedMicros).toBe(600);
});

test('without a login nothing is sent, and the account tells its own prices', async () => {
  const { world, provider, price, confirm } = await startPaid();
  expect(await world.call('runs.dfs', { action: 'user_data' })).toMatchObject({
    result: { details: { balanceMicros: 74_930_000, ownPrices: true } },
  });
  const bought = await price(['a']);
  const { id } = await confirm(bought.previewId);
  await world.secrets.remove('dataforseo');
  const { previewId } = await price(['b']);
  await expect(confirm(previewId)).rejects.toMatchObject({ code: 'unauthorized' });
  expect(await confirm(bought.previewId)).toMatchObject({ id, state: 'succeeded' });
  expect(provider.asked).toEqual(['appendix/user_data', 'serp/google/organic/task_post']);
  expect(spent(world)).toBe(bought.estimatedMicros);
});

test('a map grid is bought point by point, and the service collects it by itself', async () => {
  const { world, provider, siteUid, confirm } = await startPaid([collectPaidResults]);
  const { call, clock, service } = world;
  await call('locations.upsert', {
    ...{ siteUid, label: 'Shop', gbpCid: '1234567890123456789' },
    ...{ centerLat: -38.15, centerLng: 144.36, gridSize: 5, gridRadiusKm: 4 },
  });
  const place = (rank: number, more: object) => ({ type: 'maps_search', rank_group: rank, ...more });
  provider.pages.set('plumber', [
    { type: 'maps_paid_item', rank_group: 1, cid: '1234567890123456789' },
    place(1, { domain: 'tidewell.example', cid: '9' }),
    place(2, { domain: null, cid: '1234567890123456789', rating: { value: 4.8, votes_count: 112 } }),
  ]);
  const grid = { siteUid, action: 'maps_grid' as const, queries: ['plumber'] };
  const { result } = await call('runs.dfs', grid);
  expect(result).toMatchObject({ estimatedMicros: 15_000, cacheMisses: 25 });
  expect(await confirm(result!.preview!.previewId)).toMatchObject({ result: { submittedTasks: 25 } });
  expect(provider.asked).toEqual(['serp/google/maps/task_post']);
  expect(provider.book[12]!.posted.location_coordinate).toBe('-38.150000,144.360000,13z');

  await clock.advance(6 * MINUTE_MS);
  const ranks = () => listRankObservations(service.context.stores.workspace, siteUid, { kind: 'maps_pin' });
  await expect.poll(() => ranks().length).toBe(25);
  expect(ranks()[0]).toMatchObject({ rank_pos: 2, own_reviews: 112, matched_cid: '1234567890123456789' });
  expect(new Set(ranks().map((rank) => rank.location_coordinate)).size).toBe(25);
  expect(spent(world)).toBe(provider.chargedMicros);

  // Typed with other capitals it is the same search, with the same grids.
  const again = await call('runs.dfs', { ...grid, queries: ['Plumber'] });
  expect(again.result).toMatchObject({ estimatedMicros: 0 });
  await confirm(again.result!.preview!.previewId);
  expect(await call('geoGrid.snapshot', { siteUid, queryText: 'Plumber' })).toMatchObject({
    ...{ selectedQuery: 'plumber', availableQueries: ['plumber'], totalPins: 25 },
  });
});

test('AI assistants are asked several times each, and every answer counts for its batch', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call, clock } = world;
  const ask = { siteUid, action: 'llm_visibility' as const, queries: ['Who?', 'Where?'] };
  const early = await call('runs.dfs', ask);
  expect(early.result).toMatchObject({ details: { note: expect.stringContaining('cost check') } });
  expect(early.result).not.toHaveProperty('preview');
  const check = await call('runs.dfs', { ...ask, isCostProofRun: true });
  await confirm(check.result!.preview!.previewId);
  expect(provider.book).toHaveLength(4);
  const { result } = await call('runs.dfs', ask);
  expect(result).toMatchObject({ estimatedMicros: 14_400, cacheMisses: 12 });
  // The answer to one of the two requests gets lost, and no list tells what came of it.
  provider.troubles.push('answer lost');
  const job = await confirm(result!.preview!.previewId);
  expect(job).toMatchObject({ state: 'failed' });
  expect(provider.book).toHaveLength(10);
  await collect(world);
  expect(spent(world)).toBe(12_000);

  const rest = await call('runs.dfs', ask);
  expect(rest.result).toMatchObject({ estimatedMicros: 7_200, cacheHits: 6 });
  await confirm(rest.result!.preview!.previewId);
  await clock.advance(MINUTE_MS);
  await collect(world);
  expect(spent(world)).toBe(provider.chargedMicros);
  expect(new Set(provider.book.map(({ tag }) => tag)).size).toBe(16);
  const { samples } = await call('visibility.list', { siteUid });
  const latest = samples.filter(({ batch_id }) => batch_id === samples[0]!.batch_id);
  expect(latest.map((sample) => sample.sample_index).sort()).toEqual([1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3]);
  expect(samples[0]).toMatchObject({
    ...{ mentioned: 1, cited: 1 },
    batch_evidence: { expected: 3, total: 12, cacheHits: 6 },
  });
});

test('a batch of AI answers can be bought once a small one has shown what an answer costs', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call } = world;
  const batch = async (prompts: string[], more = {}) =>
    (await call('visibility.runBatch', { siteUid, prompts, ...more })).result!;
  const proof = { isCostProofRun: true, samples: 1 };

  const early = await batch(['Who?', 'Where?', 'When?']);
  expect(early).toMatchObject({ totalTasks: 18, estimatedMicros: 21_600, costProofVerified: false });
  expect(early.note).toContain('cost check');
  expect(early).not.toHaveProperty('preview');
  await expect(batch(['a', 'b', 'c'], proof)).rejects.toMatchObject({ code: 'invalid_input' });
  await expect(batch(['a'], { ...proof, dryRun: false })).rejects.toMatchObject({ code: 'invalid_input' });
  expect(provider.asked).toEqual([]);

  const small = await batch(['Who?', ' Where? '], proof);
  expect(small).toMatchObject({ totalTasks: 4, estimatedMicros: 4_800 });
  const job = await confirm(small.preview!.previewId);
  expect(job).toMatchObject({
    ...{ kind: 'visibility_batch', state: 'succeeded' },
    result: { submittedTasks: 4, actualMicros: 4_800 },
  });
  expect(await call('paid.confirm', { previewId: small.preview!.previewId })).toMatchObject({
    ...{ deduplicated: true, job: { id: job.id } },
  });
  expect((await call('visibility.list', { siteUid })).costProof).toMatchObject({
    ...{ verified: true, sampleCount: 4, observedUnitMicros: 1_200 },
  });
  // The same answers can't show a cost twice.
  expect(await batch(['Who?'], proof)).toMatchObject({ estimatedMicros: 0, note: expect.any(String) });

  // What the check bought is no part of the batch, which could not be compared then.
  const full = await batch(['Who?', 'When?'], { engines: ['gemini'] });
  expect(full).toMatchObject({ samplesPerPrompt: 3, costProofVerified: true, estimatedMicros: 7_200 });
  await call('settings.updateSpendCaps', { dailyCapMicros: 11_999 });
  const over = call('paid.confirm', { previewId: full.preview!.previewId, async: true });
  await expect(over).rejects.toMatchObject({ code: 'spend_cap' });
  expect(provider.book).toHaveLength(4);
  await call('settings.updateSpendCaps', { dailyCapMicros: 12_000 });
  expect(await confirm(full.preview!.previewId)).toMatchObject({ result: { submittedTasks: 6 } });
  await collect(world);
  expect(spent(world)).toBe(provider.chargedMicros);
  const { samples } = await call('visibility.list', { siteUid, engine: 'gemini' });
  const ofBatch = samples.filter(({ batch_evidence }) => batch_evidence?.expected === 3);
  const asked = ofBatch.filter(({ prompt }) => prompt === 'Who?');
  expect(asked.map((sample) => sample.sample_index).sort()).toEqual([1, 2, 3]);
  expect(asked[0]!.batch_evidence).toMatchObject({ total: 6, cacheHits: 0 });
});

test('questions whose answers got lost before days without the service can be asked again soon after', async () => {
  const { world, provider, siteUid, confirm } = await startPaid();
  const { call, clock } = world;
  const askAssistant = async () => {
    const asked = { siteUid, prompts: ['Who?'], engines: ['gemini' as const], isCostProofRun: true };
    return confirm((await call('visibility.runBatch', asked)).result!.preview!.previewId);
  };
  provider.troubles.push('lost before it arrived');
  await askAssistant();
  // Too late to tell by what is ready that it never came, and too early to tell that nobody will say.
  await clock.advance(3 * DAY_MS);
  expect(await askAssistant()).toMatchObject({ state: 'failed', error: { code: 'conflict' } });
  await clock.advance(DAY_MS + MINUTE_MS);
  expect(await askAssistant()).toMatchObject({ state: 'succeeded' });
  expect((await call('spend.estimates')).estimates).toMatchObject([{ waitingForPickup: false }]);
  expect(provider.book).toHaveLength(1);
});
