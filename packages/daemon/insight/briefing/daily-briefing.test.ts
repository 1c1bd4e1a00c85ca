/*
 * Calls briefing.daily in a test world and checks what it tells of sites whose stored days differ.
 * The first test sets up complete, gapped, outdated and missing searches and follows clicks,
 * visits and freezes into the answer. The second covers the pages that come when no site is named.
 */
import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const LAST = '2026-12-04';
/**
 * Parts fourteen stored days into two weeks: 2026-11-21 to 27, and 2026-11-28 to 2026-12-04.
 */
const isLater = (date: string) => date >= '2026-11-28';

test('a change is told only between two whole weeks, with the visits of the same days', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const { workspace } = stores;
  const week = (slug: string, more = {}, missing = '') =>
    searchedSite(
      stores,
      slug,
      {
        last: LAST,
        count: 14,
        day: (date) => (date === missing ? null : { clicks: isLater(date) ? 3 : 5 }),
      },
      more,
    );
  // Seven days of 5 clicks, then seven of 3: 35 against 21, a change of -14.
  const whole = week('whole', { ga4_property_id: '7' });
  // One missing day leaves six known ones with 30 clicks, so the weeks cannot be compared and the
  // change is null.
  const gap = week('gap', {}, '2026-11-22');
  const stale = searchedSite(stores, 'stale', { last: '2026-11-20', count: 14, day: () => ({ clicks: 1 }) });
  const waiting = siteIn(workspace, { gsc_property: 'sc-domain:new.example' });
  // The row of the 5th lies past the week the searches end on. Two days of 4 organic sessions
  // remain, which makes 8 and a partial state.
  upsertGa4Daily(workspace, {
    siteUid: whole,
    propertyId: 'properties/7',
    gbpSessionsStatus: 'not_configured',
    rows: ['2026-12-03', LAST, '2026-12-05'].map((date) => ({
      date,
      reported: true,
      sessions: 9,
      engagedSessions: 9,
      keyEventsRaw: null,
      organicSessions: 4,
      aiAssistantSessions: null,
      aiAssistantChannelSessions: null,
      aiAssistantSourceSessions: null,
      gbpSessions: null,
    })),
  });
  // One freeze ends on the 20th and the other has no end. The open one decides, so until is null.
  for (const postCrawlReadDate of ['2026-12-20', null]) {
    createRelease(workspace, {
      siteUid: gap,
      releaseDate: LAST,
      label: 'Menu',
      freezeActive: true,
      postCrawlReadDate,
    });
  }

  const siteUids = [stale, waiting, gap, whole];
  const { sites, total, offset } = await call('briefing.daily', { siteUids });
  expect({ total, offset }).toEqual({ total: 4, offset: 0 });
  expect(sites).toMatchObject([
    { siteUid: stale, search: { through: '2026-11-20', stale: true, change: 0 } },
    { siteUid: waiting, search: { through: null, current: null, change: null } },
    {
      siteUid: gap,
      search: { previous: { knownDays: 6, clicks: 30 }, current: { clicks: 21 }, change: null },
      traffic: { state: 'not_linked', sessions: null },
      freeze: { active: true, until: null },
    },
    {
      siteUid: whole,
      search: { through: LAST, stale: false, previous: { clicks: 35 }, current: { clicks: 21 }, change: -14 },
      traffic: { state: 'partial', startDate: '2026-11-28', endDate: LAST, knownDays: 2, sessions: 8 },
      freeze: { active: false, until: null },
    },
  ]);
  // One unknown site fails the whole call instead of being left out.
  await expect(call('briefing.daily', { siteUids: ['gone'] })).rejects.toMatchObject({ code: 'not_found' });
});

test('sites come twelve at a time, always in one order', async () => {
  const { call, service } = await startWorld();
  const { workspace } = service.context.stores;
  // Created from 113 down to 101, so the expected order cannot be that of creation.
  for (let number = 13; number > 0; number -= 1) siteIn(workspace, { slug: `site-${100 + number}` });
  // A prospect is not counted, which keeps the total at 13.
  siteIn(workspace, { client_group: 'prospect' });
  const pages = [await call('briefing.daily', {}), await call('briefing.daily', { offset: 12 })];
  expect(pages).toMatchObject([
    { total: 13, offset: 0 },
    { total: 13, offset: 12 },
  ]);
  expect(pages.map(({ sites }) => [sites.length, sites[0]!.slug])).toEqual([
    [12, 'site-101'],
    [1, 'site-113'],
  ]);
});
