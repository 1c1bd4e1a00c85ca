/*
 * Sets up past crawls and a clock, then looks at which site the weekly task crawls next and how
 * many pages it may read. The table stores one site's history, moves the clock, lets the due task
 * run once and reads the page limit from the job it started. The later tests run crawls against a
 * made-up internet, where each answer depends on the runs stored before it, so their steps can't
 * change places.
 */
import { expect, test } from 'vitest';
import { getJob } from '#engine/storage/control/jobs.ts';
import {
  finishCollectionRun,
  listCollectionRuns,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { addWorkOrderEvidence } from '#engine/storage/workspace/work-order-evidence.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { SOON } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';
import { CRAWL_RUN, MOST_PAGES, PAGES_AT_ONCE } from './crawl-site.ts';
import { weeklyCrawls } from './weekly-crawls.ts';

const DAY = '2026-12-08T02:00:00Z'; // 1 pm in Sydney
/**
 * Within the quiet hours from 01:00 to 05:00, so the 36 hours that are taken off a site's wait at
 * 1 pm are not taken off here.
 */
const NIGHT = '2026-12-08T16:00:00Z'; // 3 am in Sydney
const HTML = { headers: { 'content-type': 'text/html' } };

interface Crawl {
  at: string;
  status?: 'ok' | 'failed';
  /**
   * Left out, the stored summary has no such key, and the query for thorough crawls then counts
   * the run as one.
   */
  isThorough?: boolean;
}

// A crawl is due once its wait comes to zero or more. One from 30 November 01:00 is 8 days 1 hour
// old at DAY: less 6.5 days and the 36 hours by day, one hour is left. A failure waits 4 hours
// instead of 6.5 days, so at 16:00 one from 15:00 is 3 hours short, while one from 11:00 is an
// hour over.
test.each<[string, crawls: Crawl[], checkedAt: string | null, now: string, pages: number | null]>([
  ['a new site is looked at soon', [], null, DAY, PAGES_AT_ONCE],
  ['also at night', [], null, NIGHT, PAGES_AT_ONCE],
  ['and then read through', [{ at: DAY, isThorough: false }], null, NIGHT, MOST_PAGES],
  ['but by day only looked at once', [{ at: '2026-12-08T00:00:00Z', isThorough: false }], null, DAY, null],
  ['also where it failed', [{ at: '2026-12-08T00:00:00Z', status: 'failed' }], null, DAY, null],
  [
    'and puts nothing off by that',
    [{ at: '2026-12-08T11:00:00Z', status: 'failed' }],
    null,
    NIGHT,
    MOST_PAGES,
  ],
  ['a week has gone by', [{ at: '2026-12-01T17:00:00Z' }], null, NIGHT, MOST_PAGES],
  ['but by day there is time until the night', [{ at: '2026-12-01T17:00:00Z' }], null, DAY, null],
  ['unless the computer is never on then', [{ at: '2026-11-30T01:00:00Z' }], null, DAY, MOST_PAGES],
  ['not a week yet', [{ at: '2026-12-04T17:00:00Z' }], null, NIGHT, null],
  [
    'a failure is made up for the next night',
    [{ at: '2026-12-07T16:00:00Z', status: 'failed' }],
    null,
    NIGHT,
    MOST_PAGES,
  ],
  ['and not the same one', [{ at: '2026-12-08T15:00:00Z', status: 'failed' }], null, NIGHT, null],
  [
    'what was checked live since is looked at soon',
    [{ at: '2026-12-04T17:00:00Z' }],
    '2026-12-08T01:00:00Z',
    DAY,
    PAGES_AT_ONCE,
  ],
  [
    'once',
    [{ at: '2026-12-04T17:00:00Z' }, { at: '2026-12-08T01:30:00Z', isThorough: false }],
    '2026-12-08T01:00:00Z',
    DAY,
    null,
  ],
  [
    'and all of it in the next night',
    [{ at: '2026-12-04T17:00:00Z' }, { at: '2026-12-08T01:30:00Z', isThorough: false }],
    '2026-12-08T01:00:00Z',
    NIGHT,
    MOST_PAGES,
  ],
  ['but not twice in one', [{ at: '2026-12-08T14:10:00Z' }], '2026-12-08T14:20:00Z', NIGHT, PAGES_AT_ONCE],
])('%s', async (_what, crawls, checkedAt, now, pages) => {
  const { call, clock, service } = await startWorld({ dueTasks: [weeklyCrawls] });
  const { control, workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { time_zone: 'Australia/Sydney' });
  for (const { at: startedAt, status = 'ok', ...summary } of crawls) {
    const run = startCollectionRun(workspace, { siteUid, runKind: CRAWL_RUN, startedAt });
    // A run still marked as running would be passed over in the search for the latest thorough
    // crawl.
    finishCollectionRun(workspace, run.id, { status, summary });
  }
  // A live check from 01:00 is an hour old at DAY, enough for a short look. The whole read asks
  // for 4 hours more: at NIGHT the check is 15 hours old, which is 11 over.
  if (checkedAt) checkedLive(workspace, siteUid, checkedAt);
  clock.set(now);
  await call('runs.runDue', { async: false });
  const { jobs } = await call('jobs.list', { kind: 'crawl' });
  const asked = jobs.map(({ id }) => JSON.parse(getJob(control, id)!.params_json).maxPages);
  // The task starts only the first in line, so there is one job or none.
  expect(asked).toEqual(pages === null ? [] : [pages]);
});

/**
 * The due rule finds live checks by site and time. The Work Order and the release are only there
 * to hang the evidence on.
 */
function checkedLive(workspace: WorkspaceStore, siteUid: string, now: string): void {
  const order = { siteUid, kind: 'page_refresh', title: 'Menu', playbookSlug: 'menu', briefMd: '' } as const;
  addWorkOrderEvidence(workspace, {
    ...{ siteUid, kind: 'live', commitSha: null, evidence: {}, now },
    workOrderId: createWorkOrder(workspace, order).id,
    releaseId: createRelease(workspace, { siteUid, releaseDate: now.slice(0, 10), label: 'Menu' }).id,
  });
}

// Without a thorough crawl, the wait counts from when the site was created. Counted from the last
// saving, it would start anew with each new name here.
test('saving a new site puts off its first whole crawl by nothing, also where the computer is never on at night', async () => {
  const { call, clock, internet, service } = await startWorld({ dueTasks: [] });
  internet.host('new.example', () => new Response('Hello', HTML));
  const siteUid = siteIn(service.context.stores.workspace, {
    url: 'https://new.example',
    time_zone: 'Australia/Sydney',
  });
  // Takes care of the first short look, which would otherwise make the site due on both days.
  await call('crawl.run', { siteUid, async: false });
  const due = [];
  for (const day of [8, 9]) {
    // This is 9 am in Sydney, so the site must have waited 36 hours: not yet on the first morning,
    // but on the next.
    clock.set(`2026-12-0${day}T22:00:00Z`);
    await call('sites.update', { siteUid, name: `The name of day ${day}` });
    due.push(weeklyCrawls.isDue(null, service.context));
  }
  expect(due).toEqual([false, true]);
});

test("what a crawl found at a site's earlier address is no longer told, and the new one is looked at soon", async () => {
  const { call, clock, internet, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, {
    url: 'https://old.example',
    time_zone: 'Australia/Sydney',
  });
  internet.host('old.example', () => Response.redirect('https://new.example/', 301));
  internet.host('new.example', () => new Response('Hello', HTML));
  await call('crawl.run', { siteUid, async: false });
  // Both answers go into one string, so the advice must be gone from the inbox and the site health
  // alike.
  const told = async () => JSON.stringify([await call('inbox.list', {}), await call('sites.health', {})]);
  const advice = "Check the address in the site's settings.";
  expect(await told()).toContain(advice);
  clock.set('2026-12-12T00:00:00Z');
  await call('sites.update', { siteUid, domain: 'new.example', url: 'https://new.example' });
  expect(await told()).not.toContain(advice);
  // The latest crawl is of the old address, so the site counts as never seen and is due even at 11
  // am.
  expect(weeklyCrawls.isDue(null, service.context)).toBe(true);
  await call('crawl.run', { siteUid, async: false });
  expect(weeklyCrawls.isDue(null, service.context)).toBe(false);
  clock.set('2026-12-12T16:00:00Z');
  // At 3 am in Sydney nothing is taken off, and the 16 hours since the address changed are enough,
  // as no other wait applies.
  expect(weeklyCrawls.isDue(null, service.context)).toBe(true);
});

test('what is new is looked at first, then the site is read that has waited longest and is busy with nothing else', async () => {
  const { call, internet, service } = await startWorld({ dueTasks: [weeklyCrawls] });
  const { jobs, stores } = service.context;
  const [bakery, cafe, deli] = Object.entries({ bakery: '27', cafe: '20', deli: '26' }).map(([slug, day]) => {
    const siteUid = siteIn(stores.workspace, { slug });
    const startedAt = `2026-11-${day}T17:00:00Z`;
    const run = startCollectionRun(stores.workspace, { siteUid, runKind: CRAWL_RUN, startedAt });
    finishCollectionRun(stores.workspace, run.id, { status: 'ok' });
    return siteUid;
  });
  // While a crawl is active no other is due, so each step waits for its end before the next one
  // asks.
  const nextRead = async () => {
    await call('runs.runDue', { async: false });
    await expect.poll(() => jobs.active().some(({ kind }) => kind === 'crawl'), SOON).toBe(false);
    return listCollectionRuns(stores.workspace)[0]!.site_uid;
  };
  const florist = siteIn(stores.workspace, { slug: 'florist' });
  internet.host('bakery.example', () => new Response('Hello', HTML));
  checkedLive(stores.workspace, bakery!, '2026-12-07T21:59:00Z');
  expect(await nextRead()).toBe(florist);
  expect(await nextRead()).toBe(bakery);
  // The bakery's short look left its whole read due, but the cafe's last one is a week older.
  expect(await nextRead()).toBe(cafe);
  // The inner promise never settles, so the snapshot hangs and keeps the deli busy. The outer one
  // tells when the request has come in.
  const isAsked = new Promise((resolve) =>
    internet.host('deli.example', () => new Promise(() => resolve(null))),
  );
  await call('runs.snapshot', { siteUid: deli!, async: true });
  await isAsked;
  expect(await nextRead()).toBe(bakery);
});
