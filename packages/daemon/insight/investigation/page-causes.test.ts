/*
 * Each case makes up over a year of search days for a small site, runs the whole investigation on
 * /lunch and looks for a few words in the next step it gives. The home page keeps its 28 clicks a
 * day, so that a loss belongs to the page and not to the site.
 */
import { expect, test } from 'vitest';
import { addDays, YEAR_OF_WEEKS } from '#shared/calendar-day.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { type SearchedDay, searchedSite } from '#test/support/searched-site.ts';
import { investigation } from './investigation.ts';

const LAST = '2026-12-04';
/**
 * Seven days before the last one, so what follows it, 2026-11-28 to 2026-12-04, is just the latest
 * week that pageCauses looks at by itself.
 */
const WEEK = '2026-11-27';

/** A page of two clicks a day, and what became of it on a day since. */
const since =
  (start: string, day: SearchedDay) =>
  (date: string): SearchedDay =>
    date > start ? day : { pages: { '/lunch': 2 } };

test.each<[string, (date: string) => SearchedDay, string]>([
  ['dropped a week ago', since(WEEK, {}), 'hardly shows it'],
  [
    'is found by programs alone, far down',
    since(WEEK, { pages: { '/lunch': 0 }, position: 35 }),
    'hardly shows it',
  ],
  ['is still shown, and clicked by nobody', since(WEEK, { pages: { '/lunch': 0 } }), 'by chance'],
  [
    'was clicked too seldom to tell',
    (date) => ({ pages: date > WEEK ? {} : { '/lunch': date.endsWith('5') ? 3 : 0 } }),
    'by chance',
  ],
  [
    'drops out at this time each year',
    (date) =>
      (date > '2026-01-01' ? since(WEEK, {}) : since(addDays('2026-11-06', -YEAR_OF_WEEKS), {}))(date),
    'by chance',
  ],
  [
    'is over for the season, and still shown now and then',
    (date) => {
      // A day of 4 clicks has 42 impressions, one of 1 click has 12, and one of none still has 2.
      // The place stays at 4, which leaves demand to explain the loss.
      const clicks = date <= '2026-11-06' ? 4 : date.endsWith('5') ? 1 : 0;
      const search = { query: 'lunch', path: '/lunch', clicks, impressions: 10 * clicks + 2, position: 4 };
      return { pages: { '/lunch': clicks }, pairs: [search] };
    },
    'fewer people search',
  ],
])('a page that %s', async (_what, day, told) => {
  const { layout, gsc, workspace } = await openWorkspace();
  const siteUid = searchedSite({ gsc, workspace }, 'north', {
    ...{ last: LAST, count: 430 },
    // 430 days reach back to 2025-10-01, so the autumn before is there to compare with.
    day: (date) => {
      const { pages, ...rows } = day(date);
      return { clicks: 30, ...rows, pages: { ...pages, '/': 28 } };
    },
  });
  const now = new Date('2026-12-07T00:00:00Z');
  const exactPaths = ['/lunch'];
  const { pages } = investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, exactPaths, now });
  expect(pages[0]!.next).toContain(told);
});
