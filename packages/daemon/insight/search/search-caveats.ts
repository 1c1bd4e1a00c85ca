import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { plural } from '#shared/plain-number.ts';
import type { ComparisonCoverage } from '#shared/search/search-changes.ts';

/** Why the clicks of the pages can come to more than those of the whole site beside them. */
export function countryCaveat(filterScope: string): string | null {
  if (filterScope === UNFILTERED) return null;
  return `Searches are counted for ${scopeLabel(filterScope)} only, but pages for all countries.`;
}

/** What keeps the rows of a comparison from telling everything. */
export function rowCaveats(
  days: number,
  filterScope: string,
  coverage: { pages: ComparisonCoverage; queries: ComparisonCoverage },
): string[] {
  return [
    countryCaveat(filterScope),
    ...Object.entries(coverage).flatMap(([rows, { previousDays, currentDays, truncatedDays }]) => {
      const missing = 2 * days - previousDays - currentDays;
      return [
        missing > 0 && `The ${rows} of ${plural(missing, 'day')} are unknown, so none are compared.`,
        truncatedDays > 0 &&
          `Google cut the ${rows} of ${plural(truncatedDays, 'day')} short, so none are compared.`,
      ];
    }),
    'Google keeps back rare searches, so the listed ones never add up to all clicks.',
  ].filter((caveat) => typeof caveat === 'string');
}
