import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { getTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import type { Stored } from '../../service-context.ts';
import { observeOnce } from './observe-once.ts';
import { firstRivals, linksTo, type ResultItem, resultPage } from './result-page.ts';
import type { BoughtResult } from './store-results.ts';
import type { SearchContext } from './task-contexts.ts';

/** A page that Google quotes above the results (a "featured snippet") has the first place, beside the first of them. */
const RANKED = ['featured_snippet', 'organic'];

/** Where a site stands in a search, and whether the AI Overview above it cites the site. */
export function storeSearch({ stores }: Stored, bought: BoughtResult<SearchContext>): number {
  const { context } = bought;
  const { keyword, targetId, loadAio } = context;
  const { observedAt, items } = resultPage(bought.result);
  const found = items.filter(({ type }) => RANKED.includes(type));
  const isOwn = linksTo({ stores }, bought);
  const own = found.find(isOwn);
  const target = targetId === null ? null : getTrackedTarget(stores.workspace, targetId);
  return observeOnce({ stores }, bought, {
    ...overviewIn(items, isOwn, loadAio),
    kind: 'serp_google',
    queryText: keyword,
    // It may have been deleted since.
    targetId: target?.id ?? null,
    locationLabel: placeOf(context, bought.site),
    rankPos: own?.rank_group ?? null,
    matchedUrl: own?.url ?? null,
    top3Competitors: firstRivals(found.filter((item) => !isOwn(item))),
    dataObservedAt: observedAt,
  });
}

/** Keeps a search from one place apart from the same one from another. The site's own place needs no name. */
function placeOf({ locationCode, locationName }: SearchContext, site: SiteRow): string {
  const isOwn = locationCode === undefined || locationCode === site.default_location_code;
  return locationName ?? (isOwn ? '' : String(locationCode));
}

/** An overview that is there but couldn't be read says nothing about whom it cites. */
function overviewIn(items: readonly ResultItem[], isOwn: ReturnType<typeof linksTo>, wasLoaded: boolean) {
  const overview = items.find(({ type }) => type === 'ai_overview');
  // One that comes late would have been missed.
  if (!overview) return { aioPresent: wasLoaded ? false : null, aioCited: null };
  if (!overview.items && !overview.references) return { aioPresent: true, aioCited: null };
  const cited = [
    ...(overview.references ?? []),
    ...(overview.items ?? []).flatMap((part) => part.references ?? []),
  ];
  return { aioPresent: true, aioCited: cited.some(isOwn) };
}
