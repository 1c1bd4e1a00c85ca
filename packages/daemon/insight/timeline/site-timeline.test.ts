import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { addDays } from '#shared/calendar-day.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';
import { sortQueries } from '../../sites/follow-settings.ts';

const LAST = '2026-12-04';

/** 40 days to the fourth, of which one was never collected and one had no searches at all. */
const DAYS = {
  last: LAST,
  count: 40,
  day: (date: string) =>
    date === '2026-11-20'
      ? null
      : date === '2026-11-22'
        ? { clicks: 0 }
        : { clicks: 10, queries: { 'north plumbing': 3, 'hot water perth': 4 } },
};

test('a day without searches has none, and a day that was never collected has unknown ones', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'north', DAYS, {
    brand_exclude_regex: 'north',
    ga4_property_id: 'properties/7',
  });
  upsertGa4Daily(stores.workspace, {
    siteUid,
    propertyId: 'properties/7',
    gbpSessionsStatus: 'not_configured',
    rows: [
      {
        date: '2026-12-06',
        reported: true,
        sessions: 9,
        engagedSessions: 5,
        keyEventsRaw: 1,
        organicSessions: 6,
        aiAssistantSessions: 0,
        aiAssistantChannelSessions: 0,
        aiAssistantSourceSessions: 0,
        gbpSessions: null,
      },
      { date: '2026-12-07', reported: false },
    ],
  });
  for (const [day, clientVerdict] of [
    ['2026-11-22', 'spam'],
    ['2026-12-04', 'pending'],
  ] as const) {
    upsertLeadReceipt(stores.workspace, { siteUid, receivedAt: `${day}T01:00:00Z`, clientVerdict });
  }
  await sortQueries(world.service.context, siteUid);
  const timeline = await world.call('site.timeline', { siteUid, rangeDays: 28 });
  expect(timeline).toMatchObject({ rangeDays: 28, startDate: '2026-11-09', endDate: '2026-12-06' });
  const day = (date: string) => timeline.timeline.find((each) => each.date === date);
  expect(timeline.timeline).toHaveLength(28);
  expect(day('2026-11-20')).toMatchObject({ gscClicks: null, gscNonBrandClicks: null, gscPosition: null });
  expect(day('2026-11-22')).toMatchObject({ gscClicks: 0, gscNonBrandClicks: 0 });
  expect(day(LAST)).toMatchObject({ gscClicks: 10, gscNonBrandClicks: 4, ga4OrganicSessions: null });
  expect(day('2026-12-06')).toMatchObject({ gscClicks: null, ga4OrganicSessions: 6 });
  // Nobody knows of enquiries before the first and after the last that came in.
  const leads = ['2026-11-21', '2026-11-22', LAST, '2026-12-05'].map((date) => day(date)!.verifiedLeads);
  expect(leads).toEqual([null, 0, 1, null]);
  // 24 days with searches, each three clicks short of its total, and one without.
  expect(timeline.segments).toMatchObject({
    propertyAnchorClicks: 240,
    attributedClicks: 168,
    unattributedClicks: 72,
    unattributedSharePct: 30,
    classification: 'partial',
    missingTerms: ['service_areas'],
    classificationNote: expect.stringContaining('service areas'),
  });
  expect(timeline.gscCoverage).toMatchObject({
    label: 'Collected to 4 Dec 2026 · 1 day missing',
    coveredFrom: '2026-10-26',
    missingDays: 1,
  });

  // What was worked out once isn't kept past the next collection.
  addSearchDays(stores, siteUid, 'https://north.example', {
    last: '2026-12-05',
    count: 1,
    day: () => ({ clicks: 2 }),
  });
  const next = await world.call('site.timeline', { siteUid, rangeDays: 28 });
  // On such a day Google usually names searches, so it has left them out by mistake.
  expect(next.timeline.at(-2)).toMatchObject({ date: '2026-12-05', gscClicks: 2, gscNonBrandClicks: null });
  const all = await world.call('site.timeline', { siteUid, rangeDays: 3650 });
  expect(all).toMatchObject({ startDate: '2026-10-26', rangeDays: all.timeline.length });
});

test("only changes of the site's own pages are marked", async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'north', DAYS);
  const seen = (page: string, day: string, hash: string, subject: 'site' | 'competitor' = 'site') =>
    recordPageContentHash(stores.workspace, {
      siteUid,
      pageUrl: page,
      observedAt: `${day}T03:00:00Z`,
      httpStatus: 200,
      rawHtmlSha256: hash.repeat(64),
      subject,
    });
  seen('https://north.example/', '2026-10-01', 'a');
  for (const [index, hash] of ['b', 'b', 'c'].entries()) {
    seen('https://north.example/', addDays('2026-11-20', index), hash);
    seen('https://rival.example/', addDays('2026-11-20', index), hash, 'competitor');
  }
  const { contentHashes } = await world.call('site.timeline', { siteUid, rangeDays: 28 });
  expect(contentHashes.map(({ page_url, observed_at }) => [page_url, observed_at.slice(0, 10)])).toEqual([
    ['https://north.example/', '2026-11-20'],
    ['https://north.example/', '2026-11-22'],
  ]);
});
