/*
 * Feeds made-up sites one more week of collected days at a time and checks the advice that
 * investigation gives after each. toldSites puts all sites of a test into one workspace, collects
 * their history up to FROM, then alternates between collecting seven days and asking for the next
 * sentence. The order matters, because a week can only be judged once its days are in. It returns
 * one array of 26 sentences per site: tests flatten them when a phrase may not occur at all, and
 * index them when a certain week has to contain it.
 */
import { expect, test } from 'vitest';
import { investigation } from '#daemon/insight/investigation/investigation.ts';
import { addDays } from '#shared/calendar-day.ts';
import { openWorkspace } from '../support/open-workspace.ts';
import { collectDays, collectedSite } from './collected-site.ts';
import type { Change, MadeUpSite } from './made-up-site.ts';

const PAGES = { '/': 0.4, '/drains/': 0.25, '/hot-water/': 0.2, '/about/': 0.15 };
const FROM = '2026-01-25';

/** What each site is told week by week, for half a year. */
async function toldSites(
  changes: Change[],
  sites: Partial<MadeUpSite>[],
  daysBefore = 400,
): Promise<string[][]> {
  const { layout, gsc, workspace } = await openWorkspace();
  return sites.map((more, number) => {
    const site: MadeUpSite = {
      ...{ slug: `told-${number}`, kind: 'trade', clicks: 10, pages: PAGES, changes },
      ...more,
    };
    const siteUid = collectedSite({ gsc, workspace }, site, {
      first: addDays(FROM, -daysBefore),
      last: FROM,
    });
    // Week 0 runs from 2026-01-26 to 2026-02-01: it ends seven days after FROM and starts six days
    // before its end, so the weeks follow the history and one another without gap or overlap.
    return Array.from({ length: 26 }, (_, week) => {
      const last = addDays(FROM, 7 * (week + 1));
      collectDays({ gsc, workspace }, siteUid, site, { first: addDays(last, -6), last });
      // Three days after the last collected day, at noon UTC: week 0 is judged on 2026-02-04.
      const now = new Date(`${addDays(last, 3)}T12:00:00Z`);
      return investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, now }).next;
    });
  });
}

test('where nothing happened, nobody is told that searchers chose others', async () => {
  const told = await toldSites([], [{ readByPrograms: 2 }, { clicks: 40 }, { clicks: 2, kind: 'office' }]);
  expect(told.flat().filter((next) => next.includes('titles'))).toEqual([]);
});

// The last column is an index into the weeks. Index 7 ends on 2026-03-22, four weeks after
// 2026-02-22, and index 4 on 2026-03-01, four weeks after 2026-02-01.
test.each([
  [400, '2026-02-22', 7],
  [40, '2026-02-22', 7],
  // After a first Christmas.
  [200, '2026-02-01', 4],
])('a site chosen half as often is told so, with %i days of history', async (daysBefore, from, week) => {
  const rival = { from, times: 0.5 };
  const told = await toldSites([rival], [{ clicks: 12 }, { clicks: 40, readByPrograms: 0.5 }], daysBefore);
  // The fourth after it began.
  expect(told.map((weeks) => weeks[week])).toEqual([
    expect.stringContaining('titles'),
    expect.stringContaining('titles'),
  ]);
});

test('a site whose own name is chosen as before is told so too', async () => {
  // The home page is missing from this list, so the change names pages with 0.6 of the shares and
  // leaves out the largest one, 0.4.
  const rival = { from: '2026-02-22', times: 0.3, pages: ['/drains/', '/hot-water/', '/about/'] };
  const [told] = await toldSites([rival], [{ clicks: 25, slug: 'smith-and-sons' }]);
  expect(told![7]).toContain('titles');
});

test('a site that sank in the results is told of no titles for it, also weeks later', async () => {
  const fall = { from: FROM, times: 0.5, sinks: 3 };
  const told = await toldSites([fall], [{ clicks: 12 }, { clicks: 30 }, { clicks: 80, readByPrograms: 1 }]);
  expect(told.flat().filter((next) => next.includes('titles'))).toEqual([]);
});

test('a site that is searched for each summer is never told that Google hardly shows it', async () => {
  const winters = [2025, 2026].map((year) => ({
    ...{ from: `${year}-03-01`, to: `${year}-11-30`, times: 0.08, shown: 0.08 },
  }));
  // The 430 days reach back to 2024-11-21, so the history holds the whole low spell of 2025 before
  // that of 2026 begins among the judged weeks.
  const told = await toldSites(winters, [{ clicks: 10 }, { clicks: 40 }, { clicks: 100 }], 430);
  expect(told.flat().filter((next) => next.includes('hardly shows'))).toEqual([]);
});

test('a fall stays explained for as long as the clicks are low', async () => {
  const fall = { from: FROM, times: 0.05, shown: 0.05 };
  const [told] = await toldSites([fall], [{}]);
  // A Set keeps the order of first appearance, so this also checks that the two sentences come in
  // this order and that no third one turns up. The first three weeks are left out.
  const sentences = [...new Set(told!.slice(3))];
  expect(sentences).toEqual([
    expect.stringContaining('hardly shows them any more'),
    expect.stringContaining('still low'),
  ]);
});

test('a site that loses a little each week is told so within a year', async () => {
  const [told] = await toldSites([{ from: '2025-08-01', times: 1, eachWeek: 0.98 }], [{ clicks: 30 }]);
  // These four weeks end from 2026-07-05 to 2026-07-26, just inside a year from the start of the
  // loss.
  expect(told!.slice(-4).filter((next) => /No clicks were lost|Change nothing/.test(next))).toEqual([]);
});
