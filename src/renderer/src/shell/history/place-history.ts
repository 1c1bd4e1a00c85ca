import { type AppTarget, sameTarget } from '../../navigation/place.ts';

/** The places that were shown, in their order, and which of them is on screen. */
export interface PlaceHistory {
  entries: readonly AppTarget[];
  /** -1 while there are none. */
  index: number;
}

export const NO_HISTORY: PlaceHistory = { entries: [], index: -1 };

const MOST_ENTRIES = 50;

/** Showing a place drops those that were gone back from. */
export function withPlace(history: PlaceHistory, place: AppTarget): PlaceHistory {
  const { entries, index } = history;
  const present = entries[index];
  if (present && sameTarget(present, place)) {
    return present.focus === place.focus ? history : { entries: entries.with(index, place), index };
  }
  const kept = [...entries.slice(0, index + 1), place].slice(-MOST_ENTRIES);
  return { entries: kept, index: kept.length - 1 };
}

/** Where the previous (-1) or next (1) place stands; null when there is none. Removed sites are passed over. */
export function findStep(
  { entries, index }: PlaceHistory,
  step: -1 | 1,
  current: AppTarget | null,
  siteIds: ReadonlySet<string> | null,
): number | null {
  if (!current) return null;
  for (let at = index + step; at >= 0 && at < entries.length; at += step) {
    const entry = entries[at]!;
    const siteUid = 'siteUid' in entry ? entry.siteUid : null;
    const isGone = Boolean(siteUid && siteIds && !siteIds.has(siteUid));
    if (!isGone && !sameTarget(entry, current)) return at;
  }
  return null;
}
