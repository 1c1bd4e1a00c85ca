import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import { pinKey } from '../../local-maps/grid-layout.ts';
import { type RivalPlaces, rivalKey, saveRivalPlaces } from '../../local-maps/rival-places.ts';
import { LAST_PLACE } from '../../local-maps/stored-grids.ts';
import type { ServiceContext } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { observeOnce } from './observe-once.ts';
import { firstRivals, isOn, type ResultItem, resultPage } from './result-page.ts';
import type { BoughtResult } from './store-results.ts';
import type { PinContext } from './task-contexts.ts';

/** Where a business stands on the map for somebody at one point of its grid. */
export function storePin(service: ServiceContext, bought: BoughtResult): number {
  const context = bought.context as PinContext;
  const { keyword, coordinate, row, col, locationId } = context;
  const { observedAt, items } = resultPage(bought.result);
  // Advertisements have a place of their own.
  const found = items.filter(({ type }) => type === 'maps_search');
  const own = ownListing(found, context);
  const siteUid = bought.site.site_uid;
  const place = service.stores.workspace.db
    .prepare('SELECT id FROM site_locations WHERE id = ? AND site_uid = ?')
    .get(locationId, siteUid);
  const target = upsertTrackedTarget(service.stores.workspace, {
    siteUid,
    targetKey: pinKey(siteUid, keyword, context),
    kind: 'maps_pin',
    queryText: keyword,
    locationId: place ? locationId : null,
    locationCoordinate: coordinate,
    gridRow: row,
    gridCol: col,
    label: `Row ${row + 1}, column ${col + 1}`,
  });
  // A grid is one check, though some of its points may be seen after midnight, or have been bought the day before.
  const observedDate = dayOfSite(bought.site, new Date(bought.runAt));
  const point = { siteUid, observedDate, targetKey: target.target_key };
  saveRivalPlaces(service.stores.workspace, point, placesOf(found, own));
  return observeOnce(service, bought, {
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
    top3Competitors: firstRivals(found, own),
    dataObservedAt: observedAt,
  });
}

/** Where each of the others stands, as far as anybody looks. Of one that is listed twice, the better place. */
function placesOf(items: readonly ResultItem[], own: ResultItem | undefined): RivalPlaces {
  const places = new Map<string, number>();
  for (const item of items) {
    const key = rivalKey({ ...item, domain: item.domain || item.url });
    const place = item.rank_group;
    if (item !== own && key && place && place <= LAST_PLACE) places.getOrInsert(key, place);
  }
  return places;
}

/** By the surest sign that is known: several businesses can share a web site. */
function ownListing(
  items: readonly ResultItem[],
  { targetCid, targetPlaceId, targetDomain, targetName }: PinContext,
): ResultItem | undefined {
  return (
    items.find(({ cid }) => targetCid !== null && cid === targetCid) ??
    items.find(({ place_id }) => targetPlaceId !== null && place_id === targetPlaceId) ??
    items.find((item) => isOn(targetDomain, item)) ??
    // A listing may name no web site.
    items.find(({ title }) => targetName && normalizeKeyword(title ?? '') === normalizeKeyword(targetName))
  );
}
