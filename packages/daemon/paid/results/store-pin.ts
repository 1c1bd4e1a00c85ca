import { getSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { nameFinder, titleTest } from '#gsc-segments/business-names.ts';
import { pinKey } from '../../local-maps/grid-layout.ts';
import { type RivalRanks, rivalKey, saveRivalRanks } from '../../local-maps/rival-ranks.ts';
import { LAST_RANK } from '../../local-maps/stored-grids.ts';
import type { Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { observeOnce } from './observe-once.ts';
import { firstRivals, linksTo, type ResultItem, resultPage } from './result-page.ts';
import type { BoughtResult } from './store-results.ts';
import type { PinContext } from './task-contexts.ts';

/** Where a business stands on the map for somebody at one point of its grid. */
export function storePin({ stores }: Stored, bought: BoughtResult<PinContext>): number {
  const { context } = bought;
  const { keyword, coordinate, row, col, locationId } = context;
  const { observedAt, items } = resultPage(bought.result);
  // Advertisements have a place of their own.
  const found = items.filter(({ type }) => type === 'maps_search');
  const { workspace } = stores;
  const location = locationId === null ? null : getSiteLocation(workspace, locationId);
  const name = context.targetName ?? bought.site.name;
  const label = location?.label ?? '';
  // A stranger can be called "Workshop" as its place is, but hardly "Tidewell Belmont".
  const names: [string, string] = nameFinder([name])(label) ? [label, name] : [name, label];
  const own = ownListing(found, context, linksTo({ stores }, bought), names);
  const others = found.filter((item) => item !== own);
  const siteUid = bought.site.site_uid;
  const target = upsertTrackedTarget(workspace, {
    siteUid,
    targetKey: pinKey(siteUid, keyword, context),
    kind: 'maps_pin',
    queryText: keyword,
    // The place of business may have been deleted since.
    locationId: location?.site_uid === siteUid ? locationId : null,
    locationCoordinate: coordinate,
    gridRow: row,
    gridCol: col,
    label: `Row ${row + 1}, column ${col + 1}`,
  });
  // A grid is one check, though some of its points may be seen after midnight, or have been bought the day before.
  const observedDate = dayOfSite(bought.site, new Date(bought.runAt));
  const point = { siteUid, observedDate, targetKey: target.target_key };
  saveRivalRanks(workspace, point, rivalRanks(others));
  return observeOnce({ stores }, bought, {
    observedDate,
    kind: 'maps_pin',
    queryText: keyword,
    targetId: target.id,
    locationLabel: target.label,
    locationCoordinate: coordinate,
    rankPos: own?.rank_group ?? null,
    matchedUrl: own?.url ?? null,
    matchedCid: own?.cid ?? null,
    ownRating: own?.rating?.value ?? null,
    ownReviews: own?.rating?.votes_count ?? null,
    top3Competitors: firstRivals(others),
    dataObservedAt: observedAt,
  });
}

/** Where each of the others stands, as far as anybody looks. Of one that is listed twice, the better rank. */
function rivalRanks(others: readonly ResultItem[]): RivalRanks {
  const ranks = new Map<string, number>();
  for (const item of others) {
    const key = rivalKey({ ...item, domain: item.domain || item.url });
    const rank = item.rank_group;
    if (key && rank && rank <= LAST_RANK) ranks.getOrInsert(key, rank);
  }
  return ranks;
}

/** The business's own listing, told by the surest sign that is known: several businesses can share a web site. */
function ownListing(
  items: readonly ResultItem[],
  { targetCid, targetPlaceId }: PinContext,
  isOwn: ReturnType<typeof linksTo>,
  [name, otherName]: readonly [string, string],
): ResultItem | undefined {
  return (
    items.find(({ cid }) => targetCid !== null && cid === targetCid) ??
    items.find(({ place_id }) => targetPlaceId !== null && place_id === targetPlaceId) ??
    items.find(isOwn) ??
    // Many a listing leads to no web site, or to a page on Facebook.
    items.find(isCalled(name)) ??
    items.find(isCalled(otherName))
  );
}

function isCalled(name: string): (item: ResultItem) => boolean {
  const isName = titleTest(name);
  return ({ title }) => isName(title ?? '');
}
