/*
 * Picks example searches from a site's history and says what to look at next for each. A report
 * without a property, or with lists that don't cover both periods in full, ends early with an
 * empty list and a state that tells why. Otherwise gains and losses are joined, rows with doubtful
 * figures fall out, and the patterns take turns choosing their heaviest match. Each search is used
 * once, so the order of the patterns decides who gets a search that fits several.
 */
import { LOCALE } from '../plain-date.ts';
import type { SearchMetrics, SearchMovement } from '../search/search-changes.ts';
import type { SiteHistory } from './site-history.ts';

/** Searches that are worth a closer look, picked from those that gained or lost most clicks. */

export interface ObservedSearch {
  clicks: number;
  impressions: number;
  ctrPercent: number;
  position: number | null;
}

export type SearchPattern = 'emerging' | 'ctr_loss' | 'near_ten';

export interface DiscoveredSearch {
  kind: SearchPattern;
  query: string;
  previous: ObservedSearch;
  current: ObservedSearch;
  next: string;
}

export interface SearchDiscovery {
  state: 'unlinked' | 'incomplete' | 'no_matches' | 'ready';
  scope: string;
  criteria: string;
  items: DiscoveredSearch[];
}

/**
 * The change is current clicks minus previous ones, so it is negative for a loss.
 */
interface Candidate extends Pick<DiscoveredSearch, 'query' | 'previous' | 'current'> {
  change: number;
}

interface PatternRule {
  kind: SearchPattern;
  matches(candidate: Candidate): boolean;
  /** The heaviest candidate stands for the pattern. */
  weight(candidate: Candidate): number;
  next: string;
}

const LEAST_CLICKS = 3;
const LEAST_IMPRESSIONS = 20;
const LONGEST_QUERY = 512;

const CRITERIA =
  'At most one example per pattern from up to five query gains and five losses by clicks. Growth requires at least 3 more clicks and 20 more impressions. To approach the top ten, average position must improve to just outside it (over 10 and up to 20) with at least 20 impressions. A lower click rate requires at least 3 fewer clicks with steady or rising impressions and at least 20 impressions in each period.';

/**
 * Order matters: an earlier pattern takes its search away from the later ones. The limits are also
 * written out in CRITERIA, so change both together.
 */
const PATTERNS: readonly PatternRule[] = [
  {
    kind: 'emerging',
    matches: ({ change, previous, current }) =>
      change >= LEAST_CLICKS && current.impressions - previous.impressions >= LEAST_IMPRESSIONS,
    weight: ({ change }) => change,
    next: 'Check which page appeared and whether the extra clicks continue in the next full period.',
  },
  {
    kind: 'ctr_loss',
    // Fewer clicks from at least as many impressions means a lower rate: 9 of 20 is 45%, 6 of 20
    // is 30%. With 19 impressions the loss could come from reach, and nothing matches.
    matches: ({ change, previous, current }) =>
      change <= -LEAST_CLICKS &&
      previous.impressions >= LEAST_IMPRESSIONS &&
      current.impressions >= previous.impressions,
    weight: ({ change }) => -change,
    next: 'Check average position and the results shown alongside your page before testing a new title.',
  },
  {
    kind: 'near_ten',
    // Both positions must be known to tell an improvement. Lower is better, so 24 to 20 matches;
    // 24 to 10 is already in the top ten, and 12 to 12.1 got worse.
    matches: ({ previous, current }) =>
      previous.position !== null &&
      current.position !== null &&
      current.position > 10 &&
      current.position <= 20 &&
      current.position < previous.position &&
      current.impressions >= LEAST_IMPRESSIONS,
    weight: ({ current }) => current.impressions,
    next: 'Compare the pages appearing for this query. An average can include results both inside and outside the top ten.',
  },
];

/** At most one search for each pattern; none at all unless every day of both periods has whole lists of searches. */
export function searchDiscovery({ property, filterScope, days, queries }: SiteHistory): SearchDiscovery {
  // The scope is that of the lists, which differs from the report's in one of the incomplete
  // cases.
  const found = { scope: queries.filterScope, criteria: CRITERIA, items: [] };
  if (!property) return { ...found, state: 'unlinked' };
  // Lists from another filter, cut short, or lacking a day could show a gain that is only a gap in
  // the data.
  const isWhole =
    queries.filterScope === filterScope &&
    queries.truncatedDays === 0 &&
    queries.previousDays === days &&
    queries.currentDays === days;
  if (!isWhole) return { ...found, state: 'incomplete' };
  const items = pick([...queries.gains, ...queries.losses].flatMap(candidateOf));
  return { ...found, state: items.length > 0 ? 'ready' : 'no_matches', items };
}

/** Null where the figures can't be right: a rate needs impressions, and no more clicks than those. */
export function observed({ clicks, impressions, position }: SearchMetrics): ObservedSearch | null {
  const isPossible =
    Number.isSafeInteger(clicks) &&
    Number.isSafeInteger(impressions) &&
    impressions > 0 &&
    clicks >= 0 &&
    clicks <= impressions;
  if (!isPossible) return null;
  // An unusable position becomes null by itself; the clicks and impressions still count for the
  // patterns that don't need it.
  const isPlaced = position !== null && Number.isFinite(position) && position > 0;
  return {
    clicks,
    impressions,
    ctrPercent: (clicks * 100) / impressions,
    position: isPlaced ? position : null,
  };
}

function candidateOf({ key, clicksChange, ...sides }: SearchMovement): Candidate[] {
  const previous = observed(sides.previous);
  const current = observed(sides.current);
  // Both sides need impressions, so a search that is new in the current period yields no
  // candidate.
  if (!previous || !current || key.trim() === '' || key.length > LONGEST_QUERY) return [];
  // The change is worked out again and must equal the reported one, so a row that contradicts
  // itself is left out.
  const change = current.clicks - previous.clicks;
  return change === 0 || change !== clicksChange ? [] : [{ query: key, previous, current, change }];
}

function pick(candidates: readonly Candidate[]): DiscoveredSearch[] {
  const items: DiscoveredSearch[] = [];
  for (const { kind, matches, weight, next } of PATTERNS) {
    // Filtering makes a new array, so sorting leaves the candidates as they were for the next
    // pattern. Equal weights go by the query's name, which keeps the choice independent of the
    // input order.
    const best = candidates
      .filter((candidate) => matches(candidate) && !items.some(({ query }) => query === candidate.query))
      .sort((a, b) => weight(b) - weight(a) || a.query.localeCompare(b.query, LOCALE))[0];
    if (best) items.push({ kind, query: best.query, previous: best.previous, current: best.current, next });
  }
  return items;
}
