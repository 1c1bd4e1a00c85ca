/*
 * Checks what the portfolio list says of sites: click totals and trends, order, filters, spend,
 * open findings and enquiries. Each test starts its own world, fills it through calls or straight
 * into the stores, and then reads portfolio.list as a client would. Sites made by addSite have 2
 * clicks on each day given, so a full window of 28 days sums to 56 and a missing day shows up at
 * once.
 */
import { expect, test } from 'vitest';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { SITE_PURGE_MARKER_PREFIX } from '#engine/storage/workspace/site-removal.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld, type World } from '#test/world/world.ts';

const LAST = '2026-12-04';

/** A site that got 2 clicks on each of its days up to the last one. Without days, no property is linked. */
async function addSite({ call, service }: World, name: string, days: string[] | null): Promise<string> {
  const domain = `${name}.example`;
  // An empty list is truthy, so it still links the property: [] gives a linked site without
  // figures, null an unlinked one.
  const property = days && `sc-domain:${domain}`;
  const { site } = await call('sites.create', {
    slug: name,
    name,
    domain,
    url: `https://${domain}/`,
    gscProperty: property,
    tags: [`Tag of ${name}`],
  });
  const { gsc } = service.context.stores;
  activateSource(gsc, site.site_uid, property);
  for (const date of days ?? []) {
    const row = { clicks: 2, impressions: 10, position: 5 };
    replaceDayBundle(gsc, {
      siteUid: site.site_uid,
      date,
      dataState: 'final',
      propertyAnchor: { filterScope: 'unfiltered', row },
    });
  }
  return site.site_uid;
}

/**
 * Both ends count: 60 days to 2026-12-04 begin on 2026-10-06, enough for two windows of 28 days
 * with 4 to spare.
 */
const daysTo = (last: string, count = 60) => datesBetween(addDays(last, 1 - count), last);

test('trends end on one day, the newest that half of the sites have, and gaps stay unknown', async () => {
  const world = await startWorld();
  await addSite(world, 'ahead', daysTo('2026-12-05'));
  await addSite(world, 'behind', daysTo('2026-12-02'));
  // The missing 20 November lies in the newest 28 days, 7 November to 4 December, and not in the
  // 28 before them.
  await addSite(
    world,
    'gap',
    daysTo(LAST).filter((date) => date !== '2026-11-20'),
  );
  await addSite(world, 'new', []);
  await addSite(world, 'unlinked', null);

  const { rows } = await world.call('portfolio.list');
  const row = (name: string) => rows.find(({ slug }) => slug === name);
  // Of the three sites with figures, two have 4 December and only this one has the 5th, so the
  // shared trend ends on the 4th. Its 56 values begin on 10 October.
  expect(row('ahead')).toMatchObject({
    gsc_clicks_28d: 56,
    gsc_clicks_prev_28d: 56,
    gsc_avg_position_28d: 5,
    gsc_property_trend: { through: LAST, clicks: Array(56).fill(2) },
    gsc_coverage: { state: 'collected', dataThrough: '2026-12-05' },
  });
  // The total runs to the site's own last day, 2 December, and is therefore whole. The shared
  // trend shows the 3rd and 4th as null, not as 0.
  expect(row('behind')).toMatchObject({ gsc_clicks_28d: 56 });
  expect(row('behind')?.gsc_property_trend?.clicks.slice(-3)).toEqual([2, null, null]);
  // One unknown day makes the whole sum unknown, where adding up the rest would give a misleading
  // 54.
  expect(row('gap')).toMatchObject({ gsc_clicks_28d: null, gsc_clicks_prev_28d: 56 });
  expect(row('new')).toMatchObject({ gsc_clicks_28d: null, gsc_coverage: { state: 'waiting' } });
  // A linked site that waits for its first figures has no trend at all, while an unlinked one gets
  // a trend of nulls.
  expect(row('new')).not.toHaveProperty('gsc_property_trend');
  expect(row('unlinked')).toMatchObject({
    gsc_daily_sparkline: [],
    gsc_property_trend: { through: LAST, clicks: Array(56).fill(null) },
    ga4_organic_sessions_28d: null,
    verified_enquiries_28d: null,
    home_http_status: null,
    last_run_at: null,
    gsc_coverage: { state: 'no_property', property: null },
  });
});

test('trends are there from the first site with figures on, however many others wait for theirs', async () => {
  const world = await startWorld({ dueTasks: [] });
  for (const name of ['new', 'newer', 'newest']) await addSite(world, name, []);
  await addSite(world, 'left', daysTo('2026-09-30'));
  await addSite(world, 'kept', daysTo(LAST));
  const trends = (await world.call('portfolio.list')).rows.map((row) => [
    row.slug,
    row.gsc_property_trend?.through,
  ]);
  // Waiting sites don't count towards the half: of the two with figures, one is enough to set the
  // day. The other gets the same last day, though its figures stopped 65 days before. toEqual
  // passes over undefined, so the waiting sites need not be named.
  expect(Object.fromEntries(trends)).toEqual({ kept: LAST, left: LAST });
});

test('sites stand in the order of their names, which count', async () => {
  const world = await startWorld({ dueTasks: [] });
  const names = ['shop-10', 'Shop-9', 'shop-8', 'agency'];
  for (const name of names) siteIn(world.service.context.stores.workspace, { name });
  const { rows } = await world.call('portfolio.list');
  // Case is ignored and digits compare as numbers; plain text order would put shop-10 before
  // shop-8.
  expect(rows.map(({ name }) => name)).toEqual(['agency', 'shop-8', 'Shop-9', 'shop-10']);
});

test('a row holds what this UTC month cost and what crawls found, and sites under removal are left out', async () => {
  const world = await startWorld();
  const { workspace, dfs } = world.service.context.stores;
  const siteUid = await addSite(world, 'shop', null);
  const removed = await addSite(world, 'removed', null);
  // Nothing has been deleted yet: the marker is enough to hide the site.
  workspace.setMeta(SITE_PURGE_MARKER_PREFIX + removed, '{}');
  createRelease(workspace, { siteUid, releaseDate: '2026-12-01', label: 'New menu', freezeActive: true });
  // Kept beside them, but no crawl's: a chance is nothing to mend.
  for (const kind of ['crawl', 'quick_win']) {
    const finding = { pageUrl: 'https://shop.example/', severity: 'medium', title: '', detail: '' } as const;
    replaceFindingsForKind(workspace, siteUid, kind, [finding]);
  }
  const spend = () => reserveSpend(dfs, { siteUid, estimatedMicros: 600, command: 'test', endpoint: 'serp' });
  spend();
  // Carries the clock into the next month, so only the second 600 counts and the total is not
  // 1,200.
  await world.clock.sleep(25 * DAY_MS);
  spend();

  // The search is trimmed and ignores case. The tag ignores case too but must match in full, as
  // the bare word below finds nothing. Of the two findings only the crawl's is a pending action.
  expect(await world.call('portfolio.list', { search: ' SHOP', tag: 'tag of shop' })).toMatchObject({
    rows: [{ site_uid: siteUid, mtd_spend_micros: 600, pending_actions: 1, has_active_freeze: true }],
    total: 1,
    totalMtdSpendMicros: 600,
  });
  expect((await world.call('portfolio.list')).rows).toHaveLength(1);
  expect((await world.call('portfolio.list', { tag: 'tag' })).rows).toEqual([]);
});

test('a site has as many enquiries as its own summary counts, without tests and repeated ones', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  for (const leadReference of ['A-1', 'A-1', 'Test', 'A-2']) {
    upsertLeadReceipt(workspace, { siteUid, receivedAt: '2026-12-02T01:00:00Z', leadReference });
  }
  const { current } = await call('enquiries.summary', { siteUid, days: 28 });
  // A-1 counts once however often it arrives, and the reference Test not at all.
  expect(current.received).toBe(2);
  expect((await call('portfolio.list')).rows).toMatchObject([{ verified_enquiries_28d: 2 }]);
  // A setting that is not valid JSON makes the count unknown instead of 0, and must fail neither
  // the list nor the timeline.
  workspace.setMeta(`site.enquiries.${siteUid}`, '{');
  expect((await call('portfolio.list')).rows).toMatchObject([{ verified_enquiries_28d: null }]);
  await call('site.timeline', { siteUid });
});
