import { normalizeDomain } from '#shared/canonical-text.ts';
import type { CompetitorHistory, CompetitorPage } from '#shared/competitors/competitor-history.ts';
import {
  type Rival,
  type RivalPage,
  type RivalRank,
  rivalChanges,
} from '#shared/competitors/rival-monitor.ts';
import { plural } from '../../../../components/format/figures.ts';

export const fields: Record<RivalPage['fields'][number], string> = {
  title: 'Title',
  heading: 'Heading',
  canonical: 'Canonical URL',
  wordCount: 'Word count',
};

const STATES: Record<Exclude<RivalPage['state'], 'changed'>, string> = {
  review: 'HTML changed',
  unavailable: 'No successful check',
  baseline: 'First successful check',
  unchanged: 'No change found',
};

export function pageLabel({ state, fields: changed }: RivalPage): string {
  return state === 'changed' ? changed.map((field) => fields[field]).join(' · ') : STATES[state];
}

export function summary(rival: Rival): string {
  if (rival.changes > 0) return plural(rival.changes, 'change');
  return rivalChanges(rival).compared > 0 ? 'No change found' : 'Awaiting comparison';
}

/** What to look at next. Null when nothing asks for it. */
export function nextCheck(rival: Rival): string | null {
  const hasEdit = rival.pages.some(({ state }) => state === 'changed');
  const hasMove = rival.ranks.some((rank) => (moveOf(rank) ?? 0) !== 0);
  if (rival.stale) return 'Wait for a fresh check before acting on these results.';
  if (hasEdit && hasMove) {
    return 'Rankings show the domain’s best position. Open page checks to see which URL ranked and when the edit first appeared.';
  }
  if (hasEdit) return 'Compare the edited fields with the information on your own page.';
  if (hasMove) return 'Check whether this domain holds its position for the same search and location.';
  if (rival.answers.length > 0) {
    return 'Repeat the same prompt before treating a citation pattern as a trend.';
  }
  if (rivalChanges(rival).compared === 0) {
    return 'Wait for two matching checks before comparing this rival.';
  }
  return null;
}

/** How many places the rival climbed. Null while one of the two positions is unknown. */
export function moveOf({ previous, current }: RivalRank): number | null {
  return previous === null || current === null ? null : previous - current;
}

/**
 * The page that a row stands for. The history may have been read at another time than the row: then its place is
 * another page's, and the row has to do without.
 */
export function matchingPage(
  history: CompetitorHistory | undefined,
  domain: string,
  row: RivalPage,
): CompetitorPage | null {
  const page = history?.pages[row.row - 1];
  const isSame =
    page !== undefined &&
    normalizeDomain(page.domain) === domain &&
    page.lastCheckedAt === row.lastCheckedAt &&
    (page.before?.observedAt ?? null) === row.previousAt &&
    (page.after?.observedAt ?? null) === row.currentAt &&
    page.state === row.state;
  return isSame ? page : null;
}

/** A single check of a search says little: several of them stand folded away while there is anything else. */
export function foldFirstChecks({ pages, ranks, answers }: Rival): {
  shown: RivalRank[];
  folded: RivalRank[];
} {
  const [first, compared] = [
    ranks.filter(({ previousAt }) => previousAt === null),
    ranks.filter(({ previousAt }) => previousAt !== null),
  ];
  const hasMore = compared.length + answers.length + pages.length > 0;
  return first.length > 1 && hasMore ? { shown: compared, folded: first } : { shown: ranks, folded: [] };
}
