/*
 * Names the search scope behind a list and, if the comparison is incomplete, adds how many days
 * each period has.
 */
import { scopeLabel } from '#shared/history/history-metrics.ts';
import type { ComparisonCoverage } from '#shared/search/search-changes.ts';
import { plural } from '../../../../components/format/figures.ts';
import { complete } from '../report-words.ts';

interface CoverageNoteProps {
  coverage: ComparisonCoverage;
  /** The days of each period */
  days: number;
}

/** Which searches a list counts, and what is missing from it. */
export function CoverageNote({ coverage, days }: CoverageNoteProps) {
  // With 26 of 28 earlier days it reads "Previous 26/28 days". Days cut short are counted
  // separately and mentioned only above 0.
  const { filterScope, previousDays, currentDays, truncatedDays } = coverage;
  return (
    <p className="small muted">
      {scopeLabel(filterScope)}
      {!complete(coverage, days) && (
        <span className="caution">
          {` · Previous ${previousDays}/${days} days · Latest ${currentDays}/${days} days`}
          {truncatedDays > 0 && ` · ${plural(truncatedDays, 'day')} cut short`}
        </span>
      )}
    </p>
  );
}
