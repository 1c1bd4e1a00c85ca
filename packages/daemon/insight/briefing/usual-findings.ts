import { datesBetween } from '#shared/calendar-day.ts';
import type { HistoryFinding } from '#shared/history/history-diagnosis.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryComparison, HistoryPeriod } from '#shared/history/site-history.ts';
import { isUsual, seasonOf } from '../usual-change.ts';

/** Two periods of a site, of as many days each. */
type Periods = Pick<HistoryComparison, keyof TwoPeriods>;

const DAYS_OF = {
  clicks: 'searchDays',
  sessions: 'organicDays',
  aiSessions: 'aiDays',
} as const;

/** What programs change by reading results. It explains a change of the clicks, and says nothing without one. */
const EXPLAINING: readonly HistoryFinding['metric'][] = ['impressions', 'ctrPercent', 'position'];

/** Tells the findings of a week that chance and the season bring to every site. */
export function usualFindings(weeks: Periods, yearAgo: Periods): (finding: HistoryFinding) => boolean {
  const isUsualCount = usualCounts(weeks, yearAgo);
  return (finding) => EXPLAINING.includes(finding.metric) || isUsualCount(finding);
}

/** Tells the counts among some findings that changed by no more than chance and the season bring. */
export function usualCounts(periods: Periods, yearAgo: Periods): (finding: HistoryFinding) => boolean {
  return ({ metric }) => {
    if (!isCount(metric)) return false;
    const [previous, current] = [periods.previous[metric]!, periods.current[metric]!];
    const season = seasonOf(
      { previous: wholePeriod(yearAgo.previous, metric), current: wholePeriod(yearAgo.current, metric) },
      periods,
    );
    return isUsual({ previous, current }, season);
  };
}

/** Whether it is known how much of it chance and the season bring. Of what only explains a change of clicks, nobody knows. */
export function isCount(metric: HistoryFinding['metric']): metric is keyof typeof DAYS_OF {
  return metric in DAYS_OF;
}

function wholePeriod(period: HistoryPeriod, metric: keyof typeof DAYS_OF): number | null {
  const days = datesBetween(period.startDate, period.endDate).length;
  return period[DAYS_OF[metric]] === days ? period[metric] : null;
}
