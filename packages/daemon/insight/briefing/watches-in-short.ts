/*
 * Counts how a site's saved watches moved between two weeks. The saved list gives the total,
 * compareWatches gives the figures of both weeks, and the differences in clicks are then counted
 * by their sign.
 */
import { getSavedWatches } from '#engine/storage/workspace/saved-watches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { unlessDamaged } from '../unless-damaged.ts';
import { compareWatches } from '../watches/compare-watches.ts';

/** How many of a site's watches gained or lost clicks between two weeks. */
export function watchesInShort(
  { gsc, workspace }: TaskStores,
  site: SiteRow,
  property: SearchProperty | null,
  weeks: TwoPeriods,
): WeeklySite['watches'] {
  // A list that cannot be read gives null and is told as unavailable, not as a site without
  // watches.
  const saved = unlessDamaged(() => getSavedWatches(workspace, site.site_uid));
  if (saved === null) return { total: 0, compared: 0, gained: 0, lost: 0, unavailable: true };
  const { items } = saved;
  const changes = (property ? compareWatches(gsc, site, property, items, weeks) : []).flatMap(
    ({ previous, current }) => {
      const [before, after] = [previous?.metrics, current?.metrics];
      // A watch without figures in either week drops out of compared but stays in total.
      return before && after ? [after.clicks - before.clicks] : [];
    },
  );
  // An unchanged watch counts as compared only, so gained and lost may add up to less.
  return {
    total: items.length,
    compared: changes.length,
    gained: changes.filter((change) => change > 0).length,
    lost: changes.filter((change) => change < 0).length,
  };
}
