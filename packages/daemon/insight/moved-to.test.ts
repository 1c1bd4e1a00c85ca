import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { areVisitsApart, movedTo } from './moved-to.ts';

const ELSEWHERE = 'https://elsewhere.example';
const YEAR = 380;
/**
 * Too short to hold the same week a year before, so the usual has to come from the average of the
 * known days, lowered around Christmas.
 */
const MONTH = 40;
/**
 * The last known day is 2026-12-03, so the week judged starts on 2026-11-27 and has three known
 * days. After a move on the 28th they bring 10, 0 and 0 clicks, a mean of 3.3, which is under half
 * of the usual 10 or so.
 */
const isKnown = (date: string) => date < '2026-11-28' || ['2026-11-29', '2026-12-03'].includes(date);

type Clicks = (date: string) => number | null;
const until =
  (moved: string, clicks: Clicks = () => 10): Clicks =>
  (date) =>
    date < moved ? clicks(date) : 0;
/** An office that is closed over Christmas. */
const office: Clicks = (date) => (isAroundChristmas(date) ? 3 : 10);
/**
 * Busy from May to September. The year's average is about 19 clicks a day, and a quiet week of 4
 * is less than half of that. Only the week a year before, also at 4, shows that nothing is
 * missing.
 */
const skiLodge: Clicks = (date) => (/-0[5-9]-/.test(date) ? 40 : 4);

test.each<[what: string, clicks: Clicks, last: string, days: number, hasMoved: boolean, by?: string]>([
  ['was hacked, or belongs to a network', () => 10, '2026-12-04', YEAR, false],
  ['has a quiet season as well', (date) => (date > '2026-10' ? 7 : 10), '2026-12-04', YEAR, false],
  ['is in its quiet season', skiLodge, '2026-12-04', YEAR, false],
  ['moved in its quiet season', until('2026-11-28', skiLodge), '2026-12-04', YEAR, true],
  ['moved days ago', until('2026-11-30'), '2026-12-04', YEAR, true],
  ['moved long ago', until('2026-02-01'), '2026-12-04', YEAR, true],
  ['moved after the month that is told', until('2026-11-10'), '2026-12-04', YEAR, false, '2026-10-31'],
  ['moved in the month that is told', until('2026-10-20'), '2026-12-04', YEAR, true, '2026-10-31'],
  ['is closed over Christmas', office, '2026-12-31', YEAR, false],
  ['is closed over its first Christmas', office, '2026-12-31', MONTH, false],
  ['moved at Christmas', until('2026-12-23', office), '2026-12-31', YEAR, true],
  ['moved at its first Christmas', until('2026-12-23', office), '2026-12-31', MONTH, true],
  ['is known on some days', (date) => (isKnown(date) ? 10 : null), '2026-12-04', YEAR, false],
  [
    'moved and is known on some days',
    (date) => (isKnown(date) ? until('2026-11-28')(date) : null),
    '2026-12-04',
    YEAR,
    true,
  ],
  ['has no figures yet', () => null, '2026-12-04', MONTH, false],
])('a site leads elsewhere that %s', async (_what, clicks, last, count, hasMoved, by) => {
  const stores = await openWorkspace();
  const day = (date: string) => {
    const known = clicks(date);
    return known === null ? null : { clicks: known };
  };
  const siteUid = searchedSite(stores, 'north', { last, count, day });
  expect(whereTo(stores, siteUid, by)).toBe(hasMoved ? ELSEWHERE : null);
});

// The property's total would mislead both times: it hardly falls, from 100 to 90, where the site
// itself moved, and drops to 10 where just its neighbour did.
test.each([
  ['one that moved away', until('2026-11-20'), () => 90, ELSEWHERE],
  ['one that goes on', () => 10, until('2026-11-20', () => 90), null],
] as const)(
  'of the sites in a property, %s is judged by its own visits',
  async (_what, own, others, found) => {
    const stores = await openWorkspace();
    const url = 'https://dentist.north.example';
    const siteUid = searchedSite(stores, 'north', { last: '2026-12-04', count: 0, day: () => null }, { url });
    addSearchDays(stores, siteUid, 'https://', {
      last: '2026-12-04',
      count: 100,
      day: (date) => {
        const pages = { 'dentist.north.example/': own(date)!, 'shop.north.example/': others(date)! };
        return { clicks: own(date)! + others(date)!, pages };
      },
    });
    expect(whereTo(stores, siteUid)).toBe(found);
  },
);

const WWW = 'https://www.north.example/';
test.each<[what: string, answeredAt: (string | null)[], areApart: boolean]>([
  ['it has had for long', [WWW, WWW], true],
  ['it has had for long, though it gives no answer just now', [WWW, null], true],
  ['it took days ago', ['https://north.example/', WWW], false],
])(
  'a site has a few strays in its property, and another spelling of its address that %s',
  async (_what, answeredAt, areApart) => {
    const stores = await openWorkspace();
    const property = 'https://north.example/';
    const siteUid = siteIn(stores.workspace, { url: property, gsc_property: property });
    activateSource(stores.gsc, siteUid, property);
    // One click on the 5th, 15th and 25th. The week to 2026-10-31 holds one of them, a mean of
    // 0.14 against about 0.1 for the year, so the clicks alone would show no move.
    const day = (date: string) => ({ clicks: date.endsWith('5') ? 1 : 0 });
    addSearchDays(stores, siteUid, property, { last: '2026-12-04', count: YEAR, day });
    // The checks are stored in the order of the list, with null as a timeout, so the last entry is
    // the newest.
    for (const finalUrl of answeredAt) {
      const outcome = finalUrl ? 'ok' : 'timeout';
      addSiteCheck(stores.workspace, { siteUid, checkedAt: isoUtcNow(), finalUrl, vantage: 'here', outcome });
    }
    expect(areVisitsApart(stores, getSite(stores.workspace, siteUid)!, '2026-10-31')).toBe(areApart);
  },
);

function whereTo(
  stores: Awaited<ReturnType<typeof openWorkspace>>,
  siteUid: string,
  by?: string,
): string | null {
  // The site leads elsewhere in each case, so a result of null has to come from its search days.
  addSiteCheck(stores.workspace, {
    ...{ siteUid, checkedAt: isoUtcNow(), finalUrl: `${ELSEWHERE}/`, vantage: 'here', outcome: 'ok' },
  });
  return movedTo(stores, getSite(stores.workspace, siteUid)!, by);
}
