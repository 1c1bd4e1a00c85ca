import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { tradeFinder } from '#gsc-segments/trade-searches.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { GeoGridPin } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { offsetKm } from '#shared/flat-map.ts';
import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import { findLocalityForCoord } from '#shared/localities/find-locality.ts';
import type { PitchedMap, PitchedPage, PitchFacts } from '#shared/reports/pitch/pitch-facts.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { firstSuburb, namesPlace, readPlace } from '../sites/typed-place.ts';
import { TURNED_AWAY } from '../sources/web/is-page.ts';
import type { FreeLook } from './free-look.ts';
import { latestGrid, type MapGrid } from './latest-grid.ts';
import { countOverviews, searchResults } from './search-results.ts';

const SEEN_BY = {
  lab: 'test',
  legacy_unknown: 'test',
  field_url: 'visitors',
  field_origin: 'visitors of any page',
} as const;

/** What there is to tell a prospect after an audit. What an earlier one found is no longer news. */
export function pitchFacts(workspace: WorkspaceStore, site: SiteRow, look: FreeLook): PitchFacts {
  const lookedOn = dayOfSite(site, new Date(look.at));
  const since = oldestServing(lookedOn);
  const suburb = look.locality === null ? null : readPlace(look.locality).suburb || null;
  const found = searchResults(workspace, site.site_uid, since);
  // In the order in which they were asked for, since the first matter most.
  const results = look.queries.flatMap((asked) => found.find(({ query }) => query === asked) ?? []);
  const grid = latestGrid(workspace, site.site_uid, since);
  return {
    name: look.businessName ?? site.name,
    domain: site.domain,
    trade: look.trade,
    locality: look.locality,
    suburb,
    lookedOn,
    page: pageOf(look, suburb),
    mayGoogleRead: look.mayGoogleRead,
    phone:
      look.lcpMs === null
        ? null
        : { seconds: Number((look.lcpMs / 1000).toFixed(1)), seenBy: SEEN_BY[look.lcpSource ?? 'lab'] },
    map: grid && mapOf(grid),
    searches: results.map(({ query, rank }) => ({ query, rank })),
    answers: countOverviews(results),
  };
}

/** The day from which results belong to an audit: an answer that somebody bought the day before serves a day longer. */
export function oldestServing(lookedOn: string): string {
  return addDays(lookedOn, -1);
}

function pageOf(
  { httpStatus, title, h1, hasText, isUnlisted, isSecure, trade }: FreeLook,
  suburb: string | null,
): PitchedPage | null {
  // What a redirect to another site leads to isn't the prospect's, and visitors may get in where programs don't.
  if (httpStatus === null || (httpStatus >= 300 && httpStatus < 400) || TURNED_AWAY.includes(httpStatus)) {
    return null;
  }
  return {
    httpStatus,
    ...((title !== null || hasText) && { title }),
    isSecure: isSecure !== false,
    isUnlisted,
    ...(hasText && { h1 }),
    saysTrade: trade === null || tradeFinder([trade])(wordsOf(title ?? '')),
    saysPlace: suburb === null || namesPlace(title ?? '', suburb),
  };
}

function mapOf({ query, pins }: MapGrid): PitchedMap | null {
  const size = Math.sqrt(pins.length);
  // With a gap in it nobody could tell which point is which.
  if (size !== 5 && size !== 7) return null;
  // A business that is found nowhere may have a listing under another name.
  if (!pins.some(({ matchedCid, matchedUrl }) => matchedCid ?? matchedUrl)) return null;
  const middle = (size - 1) / 2;
  const at = (row: number, col: number) => pins[row * size + col]!;
  const [north, south] = [at(0, middle), at(size - 1, middle)];
  const height = offsetKm(north.lat, north.lng, south.lat, south.lng).north;
  return {
    search: query,
    size,
    radiusKm: Number((height / 2).toFixed(1)),
    ranks: pins.map(({ rankPos }) => rankPos),
    edges: {
      north: suburbAt(north),
      east: suburbAt(at(middle, size - 1)),
      south: suburbAt(south),
      west: suburbAt(at(middle, 0)),
    },
  };
}

function suburbAt({ lat, lng }: GeoGridPin): string | null {
  const locality = findLocalityForCoord(lat, lng, AU_LOCALITIES);
  return locality && firstSuburb(locality.name);
}
