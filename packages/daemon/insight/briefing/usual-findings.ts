import type { HistoryFinding } from '#shared/history/history-diagnosis.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryComparison, HistoryPeriod } from '#shared/history/site-history.ts';
import { isUsual, seasonOf } from '../usual-change.ts';

/** Two weeks of a site. */
type Weeks = Pick<HistoryComparison, keyof TwoPeriods>;

const DAYS_OF = {
  clicks: 'searchDays',
  sessions: 'organicDays',
  aiSessions: 'aiDays',
} as const;

/** What programs change by reading results. It explains a change of the clicks, and says nothing without one. */
const EXPLAINING: readonly HistoryFinding['metric'][] = ['impressions', 'ctrPercent', 'position'];

/** Tells the findings of a week that chance and the season bring to every site. */
export function usualFindings(weeks: Weeks, yearAgo: Weeks): (finding: HistoryFinding) => boolean {
  const isUsualCount = (metric: keyof typeof DAYS_OF) => {
    const [previous, current] = [weeks.previous[metric]!, weeks.current[metric]!];
    const season = seasonOf(
      { previous: wholeWeek(yearAgo.previous, metric), current: wholeWeek(yearAgo.current, metric) },
      weeks,
    );
    return isUsual({ previous, current }, season);
  };
  return ({ metric }) => EXPLAINING.includes(metric) || (isCount(metric) && isUsualCount(metric));
}

/** Whether it is known how much of it chance and the season bring. Of what only explains a change of clicks, nobody knows. */
export function isCount(metric: HistoryFinding['metric']): metric is keyof typeof DAYS_OF {
  return metric in DAYS_OF;
}

function wholeWeek(week: HistoryPeriod, metric: keyof typeof DAYS_OF): number | null {
  return week[DAYS_OF[metric]] === 7 ? week[metric] : null;
}
