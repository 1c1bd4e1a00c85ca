import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { InvestigationPage, RouteFreeze } from '#shared/search/investigation.ts';
import type { SearchMovement } from '#shared/search/search-changes.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import type { ComparedProperty } from '../search/latest-searches.ts';
import { frozenAdvice, pageAdvice } from './investigation-advice.ts';
import { type Cause, hasReason, isLessShown } from './loss-cause.ts';
import { pairedQueries } from './lost-queries.ts';
import { missingPageAdvice } from './missing-page.ts';
import { pageCauses } from './page-causes.ts';
import { searchAutopsy } from './search-autopsy.ts';

interface Known {
  /** All that each page has, in their order. */
  addresses: readonly (readonly string[])[];
  siteCause: Cause | null;
  /** What to do about a page that lost nothing, or no more than chance and the season bring. */
  instead: string | null;
  /** What to do first where the site moved to an address that isn't counted. */
  moved: string | null;
  freezeOf(page: string): RouteFreeze;
}

/** What to do about each page that moved, and the one to begin with: the first of which anything can be done. */
export function investigatedPages(
  stores: TaskStores,
  site: SiteRow,
  { property, periods, stale }: ComparedProperty,
  movements: readonly SearchMovement[],
  { addresses, siteCause, instead, moved, freezeOf }: Known,
): { pages: InvestigationPage[]; first: InvestigationPage | undefined } {
  const queriesOf = pairedQueries(stores, site, property, addresses, periods);
  const causes = stale ? null : pageCauses(stores.gsc, property, movements, addresses, periods);
  const found = movements.map((movement, at) => {
    const { key } = movement;
    const [queries, freeze] = [queriesOf[at]!, freezeOf(key)];
    const autopsy = searchAutopsy(movement, stale);
    const own = causes?.[at] ?? null;
    // Where Google dropped the whole site, the few times that it still shows a page say nothing else.
    const cause = siteCause === 'hardly shown' && hasReason(own) ? siteCause : own;
    const missing = missingPageAdvice(stores, site, key);
    const advice = missing ?? (isLessShown(cause) ? moved : null) ?? pageAdvice(cause, queries, instead);
    const isHeld = freeze.active && missing === null;
    const next = isHeld ? frozenAdvice(freeze) : advice;
    return {
      page: { ...movement, queries, freeze, next, autopsy: { ...autopsy, next: advice } },
      isToMend: !isHeld && (missing !== null || hasReason(cause)),
    };
  });
  return { pages: found.map(({ page }) => page), first: found.find(({ isToMend }) => isToMend)?.page };
}
