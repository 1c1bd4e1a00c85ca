/*
 * Answers with a site's watches and, where search data is there, their figures for two weeks. It
 * starts from the saved watches and lays the dates, the state and the compared items over them.
 * Without a property or a last day of data the saved watches go out with null figures, and only
 * the state tells why.
 */
import { periodsEnding } from '#shared/history/periods.ts';
import type { SiteWatches } from '#shared/history/site-watches.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { compareWatches } from './compare-watches.ts';
import { savedSiteWatches } from './saved-site-watches.ts';

/** A site's watches with how they did in its latest seven final days, and in the seven before. */
export function siteWatches(
  stores: TaskStores,
  { siteUid, now }: { siteUid: string; now: Date },
): SiteWatches {
  const site = requireSite(stores.workspace, { siteUid });
  const saved = savedSiteWatches(stores, site);
  const property = searchPropertyOf(stores.gsc, site);
  const through = property?.dataThrough ?? null;
  if (property === null || through === null) {
    // A property that is blank or only spaces counts as none.
    return { ...saved, state: site.gsc_property?.trim() ? 'waiting' : 'unlinked' };
  }
  // The length has to match the seven days that `compareWatches` asks of a whole week. Data
  // through 4 December gives 28 November to 4 December, and the seven days before.
  const periods = periodsEnding(through, 7);
  return {
    ...saved,
    through,
    previousStart: periods.previous.startDate,
    previousEnd: periods.previous.endDate,
    currentStart: periods.current.startDate,
    state: isSearchStale(through, now) ? 'older' : 'current',
    items: compareWatches(stores.gsc, site, property, saved.items, periods),
  };
}
