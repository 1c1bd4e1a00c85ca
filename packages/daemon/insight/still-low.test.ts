/*
 * Tests when a site's searches count as still low, though the latest two periods alone may show no
 * change. Each case builds a history of daily figures that ends on one fixed day, sometimes with
 * an alert or a site check, and asks for the verdict through one helper. The cases cover the year
 * before, open alerts, properties shared by several sites, and sites that now answer elsewhere.
 */
import { expect, test } from 'vitest';
import { saveAlert } from '#engine/storage/workspace/alerts.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { nextStepSchema } from '#shared/history/history-diagnosis.ts';
import { periodsEnding } from '#shared/history/periods.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import { STILL_LOW, type StillLow, stillLow } from './still-low.ts';

/**
 * Counted back from here, the latest 28 days begin on 7 November and the 28 before them on 10
 * October. The latest 7 begin on 28 November.
 */
const LAST = '2026-12-04';

// The fourth value is the first day with the new clicks. From 1 June both periods are low and only
// the year before shows the loss; from 7 November the fall lies between the two periods, and null
// is expected. A drop from 15 to 10 is too small. In the alert cases clicks stay at 10 throughout,
// so the verdict can come only from the alert, whose metric chooses between clicks and
// impressions.
test.each([
  ['half the clicks of the year before', 20, 10, '2026-06-01', null, STILL_LOW.clicks],
  ['half the clicks since the latest period began', 20, 10, '2026-11-07', null, null],
  ['a somewhat better year before', 15, 10, '2026-06-01', null, null],
  ['an alert', 10, 10, LAST, ['clicks', '2026-11-29'], STILL_LOW.clicks],
  ['an alert for impressions alone', 10, 10, LAST, ['impressions', '2026-10-20'], STILL_LOW.impressions],
] as const)('%s: %d clicks a day, then %d', async (_what, before, now, from, alert, expected) => {
  const stores = await openWorkspace();
  // 420 days reach back to October 2025, so the same periods a year earlier have figures too.
  const siteUid = searchedSite(stores, 'north', {
    last: LAST,
    count: 420,
    day: (date) => ({ clicks: date < from ? before : now }),
  });
  if (alert) {
    const [metric, day] = alert;
    const at = `${day}T00:00:00Z`;
    saveAlert(stores.workspace, {
      ...{ alert_key: 'drop', site_uid: siteUid, kind: 'traffic_drop', detector: 'traffic_drop' },
      ...{ severity: 'high', state: 'open', cleared_at: null, occurrence: 1 },
      ...{ first_seen_at: at, last_seen_at: at, opened_at: at, updated_at: at },
      evidence_json: JSON.stringify({ drops: [{ metric }] }),
    });
  }
  expect(lowIn(stores, siteUid, 28)).toBe(expected);
});

// From 21 November both compared weeks are equally low, 8 clicks a day against 20 before, yet two
// weeks are not enough for a verdict. Low days since September are.
test.each([
  ['two low weeks', '2026-11-21', null],
  ['three low months', '2026-09-01', STILL_LOW.clicks],
])('beside a single week, %s since %s', async (_what, from, expected) => {
  const stores = await openWorkspace();
  const day = (date: string) => ({ clicks: date < from ? 20 : 8 });
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 430, day });
  expect(lowIn(stores, siteUid, 7)).toBe(expected);
});

test.each([
  [
    'what another lost, though that one has no clicks left',
    { before: 6, since: 6 },
    { before: 30, since: 0 },
    null,
  ],
  [
    'its own clicks, though another has a few',
    { before: 6, since: 2 },
    { before: 1, since: 1 },
    STILL_LOW.clicks,
  ],
])('in a shared property, %s: %o beside %o', async (_what, dentist, shop, expected) => {
  const stores = await openWorkspace();
  const url = 'https://dentist.north.example';
  // The site gets no days of its own here. Those added next hold pages of two hosts, and only the
  // page addresses tell them apart.
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 0, day: () => null }, { url });
  addSearchDays(stores, siteUid, 'https://', {
    last: LAST,
    count: 430,
    day: (date) => {
      const time = date < '2026-05-01' ? 'before' : 'since';
      const pages = { 'dentist.north.example/': dentist[time], 'shop.north.example/': shop[time] };
      // The total adds both hosts. In the first case it falls from 36 to 6 while the dentist keeps
      // 6, so judging by the total would give a wrong verdict. In the second the dentist itself
      // falls from 6 to 2.
      return { clicks: dentist[time] + shop[time], pages };
    },
  });
  expect(lowIn(stores, siteUid, 28)).toBe(expected);
});

test('of a site that has moved it tells where it leads', async () => {
  const stores = await openWorkspace();
  const day = (date: string) => ({ clicks: date < '2026-06-01' ? 20 : 1 });
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 420, day });
  const leadsTo = (finalUrl: string) =>
    addSiteCheck(stores.workspace, {
      siteUid,
      finalUrl,
      checkedAt: isoUtcNow(),
      vantage: 'here',
      outcome: 'ok',
    });
  // A www address of the same name is not a move, so the plain verdict is expected, compared by
  // identity. Another domain keeps the headline but changes the next step.
  leadsTo('https://www.north.example/');
  expect(lowIn(stores, siteUid, 7)).toBe(STILL_LOW.clicks);
  leadsTo('https://south.example/');
  expect(lowIn(stores, siteUid, 7)).toMatchObject({
    headline: STILL_LOW.clicks.headline,
    next: expect.stringMatching(/^The site answers at https:\/\/south\.example, .* choose the property/),
  });
  // Of a long address so much is left that it can be told from the old one.
  leadsTo(`https://www.southside-${'physiotherapy-'.repeat(3)}clinic.au/`);
  const { next } = lowIn(stores, siteUid, 7)!;
  expect(next).toMatch(
    /^The site answers at https:\/\/www\.southside\S*…\S*clinic\.au, .* choose the property/,
  );
  // The shortened address must also leave the whole sentence within what the schema of next steps
  // accepts.
  expect(nextStepSchema.safeParse(next).success).toBe(true);
});

function lowIn(
  stores: Awaited<ReturnType<typeof openWorkspace>>,
  siteUid: string,
  days: number,
): StillLow | null {
  // Both lookups are asserted to find something, so a case has to create the site and its search
  // days before calling this.
  const site = getSite(stores.workspace, siteUid)!;
  return stillLow(stores, site, searchPropertyOf(stores.gsc, site)!, periodsEnding(LAST, days));
}
