import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import {
  finishCollectionRun,
  getCollectionRun,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { recordSiteUnreachable } from '#engine/storage/workspace/site-unreachable.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { DAY_MS } from '#shared/durations.ts';
import type { InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { jobTable } from '#test/support/job-table.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { START } from '#test/world/set-clock.ts';
import { startWorld, type World } from '#test/world/world.ts';

function site({ service }: World): string {
  return siteIn(service.context.stores.workspace, { slug: 'acme', name: 'Acme' });
}

/** Puts what a crawl found in place of what the last one did: one problem on so many pages. */
function crawl({ service }: World, siteUid: string, pages: number, severity: FindingInput['severity']): void {
  const findings = Array.from({ length: pages }, (_, page) => ({
    pageUrl: `https://acme.example/${page}`,
    severity,
    title: 'The page has no title',
    detail: 'Searchers see its address instead.',
    evidence: { rule: 'title' },
  }));
  replaceFindingsForKind(service.context.stores.workspace, siteUid, 'crawl', findings);
}

async function view({ call }: World, name: InboxView): Promise<InboxEntry[]> {
  return (await call('inbox.list', { view: name })).items;
}

test('what is put aside comes back when its time is up or it gets worse, also after a restart', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, clock } = world;
  const siteUid = site(world);
  crawl(world, siteUid, 2, 'medium');
  const [entry] = await view(world, 'open');
  expect(entry).toMatchObject({
    kind: 'crawl_issue',
    title: 'The page has no title (2 pages)',
    label: 'Crawl issue',
    action: {
      label: 'Inspect Finding',
      target: { view: 'site', siteUid, lens: 'opportunities' },
      command: null,
    },
    group: { rule: 'title', pageCount: 2, pages: [{ url: 'https://acme.example/0' }, {}] },
    ...{ canDismiss: true, dataStopped: false, decision: null },
  });
  const { key, ref } = entry!;

  const until = new Date(Date.now() + 7 * DAY_MS).toISOString();
  const snoozed = await call('inbox.snooze', { key: ref, until });
  expect(snoozed.entry).toMatchObject({ key, decision: { state: 'snoozed', until: '2026-12-14T22:00:00Z' } });
  expect(await view(world, 'open')).toEqual([]);
  await world.restart();
  expect(await view(world, 'snoozed')).toMatchObject([
    { key, decision: { lapsed: null, pagesAtDecision: 2 } },
  ]);

  crawl(world, siteUid, 3, 'medium');
  const worse = { state: 'snoozed', lapsed: 'worse', pagesAtDecision: 2 };
  expect(await view(world, 'open')).toMatchObject([{ key, group: { pageCount: 3 }, decision: worse }]);
  await call('inbox.dismiss', { key });
  crawl(world, siteUid, 1, 'medium');
  expect(await view(world, 'dismissed')).toMatchObject([{ key, title: 'The page has no title' }]);
  crawl(world, siteUid, 1, 'high');
  expect(await view(world, 'open')).toMatchObject([{ key, decision: { severityAtDecision: 'medium' } }]);

  await call('inbox.snooze', { key, until: new Date(Date.now() + DAY_MS).toISOString() });
  await clock.sleep(DAY_MS);
  expect(await view(world, 'open')).toMatchObject([{ key, decision: { lapsed: 'snooze_ended' } }]);
});

test('a failed collection that was dismissed comes back when more is missing, or after it went well', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = site(world);
  const snapshot = async (...missing: string[]) => {
    const { workspace } = world.service.context.stores;
    const { id } = startCollectionRun(workspace, { siteUid, runKind: 'daily_free' });
    finishCollectionRun(workspace, id, { status: missing.length ? 'partial' : 'ok', summary: { missing } });
    return (await view(world, 'open')).filter(({ kind }) => kind === 'run_failed');
  };
  const [entry] = await snapshot('Google had no speed.');
  await world.call('inbox.dismiss', { key: entry!.key });
  expect(await snapshot('Google had no speed.')).toEqual([]);
  expect(await snapshot('Google had no speed.', 'Google had no searches.')).toMatchObject([
    { decision: { lapsed: 'worse' } },
  ]);
  await world.call('inbox.dismiss', { key: entry!.key });
  expect(await snapshot()).toEqual([]);
  expect(await snapshot('Google had no speed.')).toHaveLength(1);
});

test('a job that failed is no longer told of once one has succeeded, whatever the clock showed', async () => {
  let works = false;
  const crawl = async () => {
    if (works) return {};
    throw new Error('It failed.');
  };
  const world = await startWorld({ dueTasks: [], jobKinds: jobTable({ crawl }), checkAnswer: () => {} });
  const siteUid = site(world);
  const kinds = async () => {
    await world.call('crawl.run', { siteUid, async: false });
    return (await view(world, 'open')).map(({ kind }) => kind);
  };
  world.clock.set('2027-12-07T22:00:00Z');
  expect(await kinds()).toContain('job_failed');
  world.clock.set(START);
  works = true;
  expect(await kinds()).not.toContain('job_failed');
});

test('a job that failed is no longer told of once nobody wants what it was for', async () => {
  const fail = async () => {
    throw new Error('It failed.');
  };
  const jobKinds = jobTable({ webhook_delivery: fail, prospect_audit: fail });
  const world = await startWorld({ dueTasks: [], jobKinds });
  const { jobs } = world.service.context;
  const siteUid = site(world);
  const failed = async () =>
    (await view(world, 'open')).filter(({ kind }) => kind === 'job_failed').map(({ title }) => title);
  await world.call('sites.update', { siteUid, clientGroup: 'prospect' });
  await jobs.finished(jobs.start('prospect_audit', { payload: {}, actor: 'owner', siteUid } as never));
  await world.call('alerts.saveSettings', {
    webhook: { enabled: true, url: 'https://hooks.example/drumel' },
  });
  await world.call('alerts.testWebhook');
  expect(await failed()).toEqual(['Alert webhook did not finish', 'Prospect audit did not finish']);
  await world.call('alerts.saveSettings', { webhook: { enabled: false } });
  await world.call('sites.update', { siteUid, clientGroup: 'local_client' });
  expect(await failed()).toEqual([]);
});

test('the Inbox goes by the reasons of what is missing, however a collector words them', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const linked = { gsc_property: 'sc-domain:acme.example', ga4_property_id: 'G-12345' };
  const siteUid = siteIn(workspace, { slug: 'acme', name: 'Acme', ...linked });
  world.internet.host('acme.example', () => new Response(''));
  const { result } = await world.call('runs.snapshot', { siteUid });
  const runId = result!.sites[0]!.runId!;
  const kinds = async () => (await view(world, 'open')).map(({ kind }) => kind).toSorted();
  const said = ['missing_auth', 'pagespeed_key_missing', 'site_settings'];
  expect(await kinds()).toEqual(said);

  type Summary = { missing: { reason: string; text: string }[] };
  const { missing } = JSON.parse(getCollectionRun(workspace, runId)!.summary_json) as Summary;
  const store = (summary: object) => finishCollectionRun(workspace, runId, { status: 'partial', summary });
  store({ missing: missing.map(({ reason }) => ({ reason, text: 'Another release says it like this.' })) });
  expect(await kinds()).toEqual(said);
  // As they were stored before reasons had names.
  const sentences = [
    'Drumel is not connected to Google. Sign in to Google in Settings, under Sign-ins and keys.',
    "The site's Google Analytics property ID is not valid: it has to be digits only. Choose the property in the site's settings, under Profile and data sources.",
  ];
  store({ missing: sentences });
  expect(await kinds()).toEqual(said);
  store({ missing: [...sentences, 'Nobody remembers this one.'] });
  const [failed] = (await view(world, 'open')).filter(({ kind }) => kind === 'run_failed');
  expect(failed).toMatchObject({ detail: 'Nobody remembers this one.' });
});

test('an entry is restored once, and one that means stopped data can only be snoozed for two weeks', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, service } = world;
  const siteUid = site(world);
  recordSiteUnreachable(service.context.stores.workspace, {
    siteUid,
    pageUrl: 'https://acme.example/',
    reason: 'dns_failure',
    checkedAt: '2026-12-07T21:00:00Z',
  });
  const [{ key } = { key: '' }, ...others] = await view(world, 'open');
  expect(others).toEqual([]);
  await expect(call('inbox.dismiss', { key })).rejects.toMatchObject({ code: 'conflict' });
  for (const until of ['2026-12-07T22:00:00Z', 'soon']) {
    await expect(call('inbox.snooze', { key, until })).rejects.toMatchObject({ code: 'invalid_input' });
  }
  await expect(call('inbox.dismiss', { key: 'finding:nowhere' })).rejects.toMatchObject({
    code: 'not_found',
  });

  const { entry } = await call('inbox.snooze', { key, until: '2027-12-01T00:00:00Z' });
  expect(entry).toMatchObject({ canDismiss: false, decision: { until: '2026-12-21T22:00:00Z' } });
  expect(await call('inbox.restore', { key })).toEqual({ restored: true, key });
  expect(await call('inbox.restore', { key })).toEqual({ restored: false, key });
  expect(await view(world, 'open')).toMatchObject([{ key, decision: null }]);
});

test("a site's proposed releases are one entry, from which single ones can be taken out", async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, service } = world;
  const siteUid = site(world);
  const { db } = service.context.stores.workspace;
  const propose = (day: string) =>
    writeTx(db, () =>
      run(
        db,
        `INSERT INTO release_proposals (proposal_key, site_uid, grouping, deploy_ref, first_commit, last_commit,
           release_date, commit_count, commits_json, first_seen_at, updated_at)
         VALUES ('proposal ' || :day, :siteUid, 'day', 'main', 'a', 'b', :day, 1, '[]', '', '')`,
        { siteUid, day },
      ),
    );
  for (const day of ['2026-12-01', '2026-12-02', '2026-12-03']) propose(day);
  await call('inbox.dismiss', { key: 'proposal 2026-12-02' });
  const [group] = await view(world, 'open');
  expect(group).toMatchObject({
    key: `release_proposals:${siteUid}`,
    proposals: { count: 2, keys: ['proposal 2026-12-01', 'proposal 2026-12-03'] },
    focus: 'release-proposal:proposal 2026-12-03',
  });
  expect(await view(world, 'dismissed')).toMatchObject([{ key: 'proposal 2026-12-02' }]);

  await call('inbox.dismiss', { key: group!.key });
  expect(await view(world, 'open')).toEqual([]);
  writeTx(db, () => run(db, 'DELETE FROM release_proposals'));
  // There are no more of them than before, but it is another one.
  propose('2026-12-04');
  expect(await view(world, 'open')).toMatchObject([
    { key: group!.key, decision: { lapsed: 'worse', proposalsAtDecision: 2 } },
  ]);
});

test('the counts are those of all entries, and the same everywhere', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, service } = world;
  const siteUid = site(world);
  const findings = Array.from({ length: 7000 }, (_, page) => ({
    pageUrl: `https://acme.example/${page}`,
    severity: page % 7 === 0 ? ('high' as const) : ('medium' as const),
    title: 'Hardly any page links to it',
    detail: 'Detail',
  }));
  replaceFindingsForKind(service.context.stores.workspace, siteUid, 'link_starvation', findings);
  const open = { high: 1000, medium: 6000, info: 0, total: 7000 };
  const { items, counts } = await call('inbox.list', { limit: 1200 });
  expect(counts).toEqual({ open, snoozed: 0, dismissed: 0 });
  expect(items.map(({ severity }) => severity).lastIndexOf('high')).toBe(999);
  expect(items).toHaveLength(1200);
  // All of them might be more than one answer can hold.
  expect((await call('triage.list')).items).toHaveLength(5000);
  expect(await call('triage.list', { limit: 0 })).toEqual({ items: [], counts: open });
  expect(await call('daemon.status')).toMatchObject({ triageCounts: open });
});
