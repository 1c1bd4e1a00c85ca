import { expect, test } from 'vitest';
import { ownCommand } from '#engine/install/own-command.ts';
import { saveWorkOrderEvent } from '#engine/storage/control/work-order-events.ts';
import { run } from '#engine/storage/query.ts';
import { savePendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { markLedgerEstimate } from '#engine/storage/spend/spend-ledger.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { saveAlert } from '#engine/storage/workspace/alerts.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { recordSiteUnreachable } from '#engine/storage/workspace/site-unreachable.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { jobTable } from '#test/support/job-table.ts';
import { pretendEnv } from '#test/support/pretend.ts';
import { saveHypothesis } from '#test/support/saved-hypothesis.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { type JobFunction, JobPause } from '../jobs/job.ts';

const URL = 'https://acme.example/';

function acme({ service }: World): string {
  const property = 'sc-domain:acme.example';
  return siteIn(service.context.stores.workspace, { slug: 'acme', name: 'Acme', gsc_property: property });
}

/** Each entry as one line, the most urgent first. */
async function entries({ call }: World): Promise<string[]> {
  const { items } = await call('triage.list');
  return items.map(({ severity, kind, title, detail }) => `${severity} ${kind}: ${title} | ${detail}`);
}

test('releases, proposals, changed pages and failed runs stand for what the owner can do about them', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, gsc } = world.service.context.stores;
  const siteUid = acme(world);
  await signInToGoogle(world);

  activateSource(gsc, siteUid, 'sc-domain:acme.example');
  const total = { filterScope: 'unfiltered', row: { clicks: 1, impressions: 2, position: 3 } };
  for (const date of datesBetween('2026-11-10', '2026-12-04')) {
    replaceDayBundle(gsc, { siteUid, date, dataState: 'final', propertyAnchor: total });
  }
  for (const [releaseDate, label] of [
    ['2026-11-24', 'New menu'],
    ['2026-12-01', 'Too new to compare'],
  ] as const) {
    await saveHypothesis(world, createRelease(workspace, { siteUid, releaseDate, label }));
  }
  createRelease(workspace, { siteUid, releaseDate: '2026-11-23', label: 'Nothing expected' });

  const see = (page: string, observedAt: string, title: string) =>
    recordPageContentHash(workspace, {
      ...{ siteUid, observedAt, title },
      pageUrl: `${URL}${page}`,
      httpStatus: 200,
      rawHtmlSha256: title,
    });
  see('logged', '2026-11-20T00:00:00Z', 'Before');
  see('logged', '2026-11-28T00:00:00Z', 'After the menu');
  see('prices', '2026-12-02T00:00:00Z', 'Before');
  see('prices', '2026-12-04T00:00:00Z', 'After');

  for (const day of ['2026-12-02', '2026-12-05']) {
    writeTx(workspace.db, () =>
      run(
        workspace.db,
        `INSERT INTO release_proposals (proposal_key, site_uid, grouping, deploy_ref, first_commit, last_commit,
           release_date, commit_count, commits_json, first_seen_at, updated_at)
         VALUES (:day, :siteUid, 'day', 'main', 'a', 'b', :day, 1, '[]', '', '')`,
        { siteUid, day },
      ),
    );
  }
  const { id } = startCollectionRun(workspace, { siteUid, runKind: 'daily_free' });
  const fault = { title: 'The property is gone.', detail: 'Choose another.' };
  const missing = [
    { reason: 'site_settings:gsc_property', text: 'The property is gone.' },
    { reason: 'timeout', text: 'Google gave no answer.' },
  ];
  finishCollectionRun(workspace, id, { status: 'partial', summary: { missing } });
  const setting = {
    ...fault,
    pageUrl: URL,
    severity: 'high' as const,
    evidence: { setting: 'gsc_property' },
  };
  replaceFindingsForKind(workspace, siteUid, 'site_settings', [setting]);

  expect(await entries(world)).toEqual([
    'high site_settings: The property is gone. | Choose another.',
    'medium run_failed: The last snapshot has gaps | Google gave no answer.',
    'info experiment_checkpoint: 7 days after “New menu” can be compared | ' +
      'Search Console is complete for 17 Nov to 1 Dec 2026.',
    'info release_proposal: 2 possible releases | The latest: A release on 5 Dec 2026? 1 commit on main.',
    `info page_changed: A page has changed | ${URL}prices: seen on 4 Dec 2026, and no release says why.`,
    'info pagespeed_key_missing: The speed of your sites is not measured | ' +
      'Google measures it for free once you save an API key of your own.',
  ]);
});

test('jobs, paid requests, alerts and sign-ins stand there until they are settled', async () => {
  pretendEnv({ TZ: 'UTC' });
  const slow = new AppError('timeout', 'The site was too slow.', {}, 'Look at `drumel logs`.');
  const crawl: JobFunction = async () => Promise.reject(slow);
  const backfill: JobFunction = async () => {
    throw new JobPause('daily_quota', new Date('2026-12-08T08:00:00Z'), 'The limit is used up.');
  };
  const jobKinds = jobTable({ crawl, gsc_backfill: backfill, report_export: async () => ({}) });
  const world = await startWorld({ dueTasks: [], jobKinds });
  const { stores, jobs } = world.service.context;
  const siteUid = acme(world);
  for (const kind of ['crawl', 'gsc_backfill', 'report_export'] as const) {
    await jobs.finished(jobs.start(kind, { payload: {}, actor: 'owner', siteUid } as never));
  }
  saveAlert(stores.workspace, {
    ...{ alert_key: `robots_removed:${siteUid}`, site_uid: siteUid, kind: 'robots_removed', severity: 'low' },
    ...{ detector: 'robots_sitemap', state: 'open', occurrence: 1, cleared_at: null },
    ...{ first_seen_at: '', last_seen_at: '', opened_at: '', updated_at: '' },
    evidence_json: JSON.stringify({ summary: 'robots.txt answers with HTTP 404.' }),
  });
  const request = { command: 'serp', endpoint: 'live', estimatedMicros: 2_000 };
  const [lost, held] = [reserveSpend(stores.dfs, request), reserveSpend(stores.dfs, request)];
  for (const id of [lost, held]) markLedgerEstimate(stores.dfs, id, 'No answer came back.');
  const task = { namespace: 'serp_organic', endpointPost: '', endpointGet: '', paramsJson: '{}' };
  const terms = { estimatedMicros: 2_000, ttlDays: 7, receiptTtlDays: 1 };
  const taskId = `ambiguous:live:${held}`;
  savePendingTask(stores.dfs, { ...task, ...terms, cacheKey: 'held', taskId, status: 'ambiguous' });
  savePendingTask(stores.dfs, { ...task, ...terms, cacheKey: 'queued', taskId: 'posted' });

  const sent = 'Search results check, sent on 7 Dec 2026, 10:00 pm UTC. It counts as US$0.0020.';
  const listed = [
    'high missing_auth: 1 site waits for a Google sign-in | ' +
      'Their figures from Search Console and Google Analytics are not collected until then.',
    `medium job_failed: Site crawl did not finish | The site was too slow. Look at \`${ownCommand()} logs\`.`,
    `medium spend_estimate: A DataForSEO request may have been charged | ${sent}`,
    `info live_hold: A live DataForSEO request is on hold until 8 Dec 2026, 10:00 pm UTC | ${sent}`,
    'info job_failed: Search Console backfill is waiting to try again | The limit is used up. It goes on by itself.',
    'info robots_removed: robots.txt removed: acme.example | robots.txt answers with HTTP 404.',
  ];
  expect(await entries(world)).toEqual(listed);
  const { items } = await world.call('triage.list', { siteUid });
  expect(items.find(({ paused }) => paused)).toMatchObject({
    paused: { reason: 'daily_quota', resumeAfter: '2026-12-08T08:00:00Z' },
  });
  // Without a property there is no history to load.
  const { gsc_property: gscProperty } = (await world.call('sites.get', { siteUid })).site;
  await world.call('sites.update', { siteUid, gscProperty: null });
  expect((await entries(world)).join()).not.toContain('Search Console backfill');
  await world.call('sites.update', { siteUid, gscProperty });

  await world.clock.sleep(HOUR_MS);
  expect(await entries(world)).toContain(
    'medium pending_receipts: 1 paid result is waiting | ' +
      "What isn't collected by 8 Dec 2026, 10:00 pm UTC is lost, though it is paid for.",
  );
  await world.clock.sleep(DAY_MS);
  expect(
    (await entries(world)).filter((line) => /pending_receipts|spend_estimate|live_hold/.test(line)),
  ).toEqual([
    `medium spend_estimate: A DataForSEO request may have been charged | ${sent}`,
    `medium spend_estimate: A DataForSEO request may have been charged | ${sent}`,
  ]);
});

test('a freeze holds to the end of its day where the site is, and for good without one', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const freeze = (slug: string, ...ends: (string | null)[]) => {
    const siteUid = siteIn(workspace, { slug, time_zone: 'Australia/Sydney' });
    for (const postCrawlReadDate of ends)
      createRelease(workspace, {
        ...{ siteUid, releaseDate: '2026-11-20', label: `${slug} to ${postCrawlReadDate}` },
        ...{ freezeActive: true, postCrawlReadDate },
      });
  };
  // In Sydney it is the 8th already.
  freeze('ended', '2026-12-07');
  freeze('ending', '2026-12-07', '2026-12-08');
  freeze('endless', '2026-12-20', null);
  freeze('vague', 'soon');

  const frozen = (await entries(world)).filter((line) => line.includes('freeze_active'));
  expect(frozen.map((line) => / active: (.*) \|/.exec(line)?.[1])).toEqual([
    'ending to 2026-12-08',
    'endless to 2026-12-20',
    'endless to null',
    'vague to soon',
  ]);
  const { rows } = await world.call('portfolio.list');
  expect(rows.map((row) => [row.slug, row.has_active_freeze, row.active_freeze_until])).toEqual([
    ['ended', false, null],
    ['ending', true, '2026-12-08'],
    ['endless', true, null],
    ['vague', true, null],
  ]);
});

test('keys and moments that are stored read as words, and as days where the site is', async () => {
  pretendEnv({ TZ: 'UTC' });
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'acme', time_zone: 'Australia/Perth' });
  createWorkOrder(workspace, {
    ...{ siteUid, kind: 'page_refresh', title: 'Say no_index', playbookSlug: 'page-refresh', briefMd: '' },
    status: 'needs_input',
  });
  const fact = { siteUid, factKey: 'public_liability', value: 1, sourceKind: 'owner_confirmed' } as const;
  upsertVerifiedFact(workspace, { ...fact, expiresAt: '2026-12-04T00:00:00Z' });
  saveAlert(workspace, {
    ...{ alert_key: 'certificate', site_uid: siteUid, kind: 'certificate_expiring', severity: 'medium' },
    ...{ detector: 'certificate_expiry', state: 'open', occurrence: 1, cleared_at: null },
    ...{ first_seen_at: '', last_seen_at: '', opened_at: '', updated_at: '' },
    evidence_json: JSON.stringify({
      summary: 'It expires on 17 Dec 2026.',
      notAfter: '2026-12-16T22:00:00Z',
    }),
  });
  const { items } = await world.call('triage.list');
  expect(items.map(({ title, due_date }) => [title, due_date])).toEqual([
    ['Work Order (needs input): Say no_index', null],
    ['Expired verified fact: public liability', '2026-12-04'],
    ['Certificate expiring: acme.example', '2026-12-17'],
  ]);
});

test('a site that is down has one entry, and one that no collection reached until then', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = acme(world);
  recordSiteUnreachable(workspace, { siteUid, pageUrl: URL, reason: 'timeout', checkedAt: '' });
  const kinds = async () => (await world.call('inbox.list')).items.map(({ kind }) => kind);
  const alert = (state: 'open' | 'cleared') =>
    saveAlert(workspace, {
      ...{ alert_key: `site_down:${siteUid}`, site_uid: siteUid, kind: 'site_down', severity: 'high' },
      ...{ detector: 'site_down', state, cleared_at: state === 'open' ? null : '', occurrence: 1 },
      evidence_json: '{}',
      ...{ first_seen_at: '', last_seen_at: '', opened_at: '', updated_at: '' },
    });
  alert('open');
  expect(await kinds()).toEqual(['site_down', 'missing_auth']);
  alert('cleared');
  expect(await kinds()).toEqual(['site_unreachable', 'missing_auth']);
});

test('what several records tell of has one entry, and another paid check keeps its own', async () => {
  const buy = (status: 'partial' | 'failed') => {
    const { id } = startCollectionRun(workspace, { siteUid, runKind: 'dfs_paid' });
    finishCollectionRun(workspace, id, { status, summary: {} });
  };
  const grid: JobFunction = async () => {
    buy('failed');
    throw new AppError('timeout', 'No answer.');
  };
  const world = await startWorld({ dueTasks: [], jobKinds: jobTable({ geo_grid: grid }) });
  const { control, workspace } = world.service.context.stores;
  const siteUid = acme(world);
  const kinds = async () => (await world.call('inbox.list', { siteUid })).items.map(({ kind }) => kind);
  const { jobs } = world.service.context;
  await jobs.finished(jobs.start('geo_grid', { payload: {}, actor: 'owner', siteUid } as never));
  expect(await kinds()).toEqual(['job_failed']);
  await world.clock.sleep(HOUR_MS);
  buy('partial');
  expect(await kinds()).toEqual(['run_failed', 'job_failed']);

  const order = { kind: 'page_refresh', title: 'Prices', playbookSlug: 'page-refresh', briefMd: '' } as const;
  const { id } = createWorkOrder(workspace, { ...order, siteUid, status: 'needs_input' });
  expect((await kinds())[0]).toBe('work_order_review');
  saveWorkOrderEvent(control, {
    ...{ workOrderId: id, siteUid, kind: 'ask', actor: 'agent:1', now: isoUtcNow() },
    body: { question: 'With GST?' },
  });
  expect(await kinds()).toEqual(['work_order_question', 'run_failed', 'job_failed']);
  updateWorkOrderStatus(workspace, id, { status: 'merged' });
  expect(await kinds()).toEqual(['run_failed', 'job_failed', 'work_order_review']);
});

test('an open alert decides the health of its site, until the owner puts it aside', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = acme(world);
  const key = `traffic_drop:${siteUid}`;
  saveAlert(workspace, {
    ...{ alert_key: key, site_uid: siteUid, kind: 'traffic_drop', severity: 'high' },
    ...{ detector: 'traffic_drop', state: 'open', cleared_at: null, occurrence: 1 },
    evidence_json: JSON.stringify({ headline: 'Clicks down 78% on the same weekdays', summary: '' }),
    ...{ first_seen_at: '', last_seen_at: '', opened_at: '', updated_at: '' },
  });
  const health = async () => (await world.call('sites.health', { siteUid })).sites[0];
  expect(await health()).toMatchObject({
    ...{ state: 'attention', reason: 'Clicks down 78% on the same weekdays.' },
    problems: [{ kind: 'traffic_drop', focus: null }],
  });
  await world.call('inbox.dismiss', { key: `alert:${key}` });
  expect(await health()).toMatchObject({ state: 'unknown', problems: [] });
});
