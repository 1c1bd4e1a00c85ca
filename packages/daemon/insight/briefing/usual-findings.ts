import type { HistoryFinding } from '#shared/history/history-diagnosis.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryComparison, HistoryPeriod } from '#shared/history/site-history.ts';
import { isUsual, seasonOf } from '../usual-change.ts';

/** Two periods of a site. */
type Periods = Pick<HistoryComparison, keyof TwoPeriods>;

const DAYS_OF = {
  clicks: 'searchDays',
  sessions: 'organicDays',
  aiSessions: 'aiDays',
} as const;

/** What programs change by reading results. It explains a change of the clicks, and says nothing without one. */
const EXPLAINING: readonly HistoryFinding['metric'][] = ['impressions', 'ctrPercent', 'position'];

/** Tells the findings that chance and the season bring to every site. */
export function usualFindings(
  periods: Periods & Pick<HistoryComparison, 'days'>,
  yearAgo: Periods,
): (finding: HistoryFinding) => boolean {
  const isUsualCount = (metric: keyof typeof DAYS_OF) => {
    const whole = (period: HistoryPeriod) =>
      period[DAYS_OF[metric]] === periods.days ? period[metric] : null;
    const season = seasonOf({ previous: whole(yearAgo.previous), current: whole(yearAgo.current) }, periods);
    return isUsual({ previous: periods.previous[metric]!, current: periods.current[metric]! }, season);
  };
  return ({ metric }) => EXPLAINING.includes(metric) || (isCount(metric) && isUsualCount(metric));
}

/** Whether it is known how much of it chance and the season bring. Of what only explains a change of clicks, nobody knows. */
export function isCount(metric: HistoryFinding['metric']): metric is keyof typeof DAYS_OF {
  return metric in DAYS_OF;
}
