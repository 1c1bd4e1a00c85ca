/*
 * Narrows the prospects by text and by whether their date to decide has passed; today is passed
 * in, so the result does not depend on the clock.
 */
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { prospectDecideBy } from './prospect-decide-by.ts';

export interface ProspectFilter {
  search: string;
  /** Only those whose date to decide has passed */
  isDueOnly: boolean;
}

export const NO_FILTER: ProspectFilter = { search: '', isDueOnly: false };

/** In the order of the list. */
export function filterProspects(
  prospects: readonly ProspectSummary[],
  { search, isDueOnly }: ProspectFilter,
  today: string,
): ProspectSummary[] {
  // Blank input becomes an empty string, which every text includes, so it filters nothing out.
  const wanted = search.trim().toLowerCase();
  return prospects.filter(
    ({ site }) =>
      (!isDueOnly || isDue(site, today)) && `${site.name} ${site.domain}`.toLowerCase().includes(wanted),
  );
}

/**
 * A prospect without a date to decide is not due.
 */
export function isDue(site: ProspectSummary['site'], today: string): boolean {
  return prospectDecideBy(site, today)?.passed ?? false;
}
