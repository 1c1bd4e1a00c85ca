import type { HistoryFinding } from '#shared/history/history-diagnosis.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { HistoryComparison, HistoryPeriod } from '#shared/history/site-history.ts';
import { isByChance, isUsual, ROOTS_OF_ONE, seasonOf } from '../usual-change.ts';

/** Two weeks of a site. */
type Weeks = Pick<HistoryComparison, keyof TwoPeriods>;

/** One search often shows several pages or is repeated, so impressions come in bunches. */
const ROOTS_OF_IMPRESSIONS = 8;

/** Days differ by a seventh beyond chance, and weeks by less than half of that. */
const DRIFT_OF_WEEKS = 0.06;

/** Tells the findings of a week that chance and the season bring to every site. */
export function usualFindings(weeks: Weeks, yearAgo: Weeks): (finding: HistoryFinding) => boolean {
  const isUsualCount = (metric: keyof typeof DAYS_OF) => {
    const [previous, current] = [weeks.previous[metric]!, weeks.current[metric]!];
    const season = seasonOf(
      { previous: wholeWeek(yearAgo.previous, metric), current: wholeWeek(yearAgo.current, metric) },
      weeks,
    );
    const roots = metric === 'impressions' ? ROOTS_OF_IMPRESSIONS : ROOTS_OF_ONE;
    return isUsual({ previous, current }, season, roots, DRIFT_OF_WEEKS);
  };
  return ({ metric }) => {
    if (metric === 'ctrPercent') {
      // A rate that changes as the clicks stay is only another mix of searches.
      return isUsualCount('clicks') || isByChance(clicksAtOneReach(weeks), ROOTS_OF_ONE, DRIFT_OF_WEEKS);
    }
    // Programs that read results pull the average of all places down, and let it rise again.
    if (metric === 'position') return isUsualCount('clicks');
    return isCount(metric) && isUsualCount(metric);
  };
}

const DAYS_OF = {
  clicks: 'searchDays',
  impressions: 'searchDays',
  sessions: 'organicDays',
  aiSessions: 'aiDays',
} as const;

function isCount(metric: HistoryFinding['metric']): metric is keyof typeof DAYS_OF {
  return metric in DAYS_OF;
}

function wholeWeek(week: HistoryPeriod, metric: keyof typeof DAYS_OF): number | null {
  return week[DAYS_OF[metric]] === 7 ? week[metric] : null;
}

/** The clicks that both weeks would have had if the site had been shown as often in each. */
function clicksAtOneReach({ previous, current }: Weeks) {
  const reach = (previous.impressions! + current.impressions!) / 2;
  const clicks = (week: HistoryPeriod) => (reach * week.clicks!) / week.impressions!;
  return { previous: clicks(previous), current: clicks(current) };
}
