import { expect, test } from 'vitest';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

// Tests through the daemon's own method which days count as covered when no query is listed for
// them. The 28 days end on 4 December, so the two periods of 14 run from 7 and from 21 November.
test('a day without a listed search is missing where its weekday has some, and not on an office’s Sundays', async () => {
  const { call, service } = await startWorld();
  const daysOf = async (slug: string, hasListed: (date: string) => boolean) => {
    const siteUid = searchedSite(service.context.stores, slug, {
      last: '2026-12-04',
      count: 28,
      day: (date) => ({ clicks: 3, pages: { '/': 3 }, queries: hasListed(date) ? { accountant: 3 } : {} }),
    });
    const { queries } = await call('site.searchChanges', { siteUid, days: 14 });
    return [queries.previousDays, queries.currentDays];
  };
  // A bare date is parsed as UTC midnight, so the weekday must be read in UTC too.
  const isSunday = (date: string) => new Date(date).getUTCDay() === 0;
  expect(await daysOf('office', (date) => !isSunday(date))).toEqual([14, 14]);
  // 29 November is a Sunday in the current period. The shop's other Sundays do list a search, so
  // this one counts as missing and leaves 13.
  expect(await daysOf('shop', (date) => date !== '2026-11-29')).toEqual([14, 13]);
});
