import { plainNumber } from '../plain-number.ts';
import { weekdayIndex } from '../timeline/day-numbers.ts';
import type { HistoryFinding } from './history-diagnosis.ts';
import type { HistoryComparison } from './site-history.ts';
import { type CountMetric, floors } from './source-coverage.ts';

/** Whether a figure moved by so much at least, and by a fifth of what it was. */
export function meaningful(previous: number, current: number, minimum: number): boolean {
  const change = Math.abs(current - previous);
  return change >= minimum && 5 * change >= previous;
}

export function countChange(
  report: HistoryComparison,
  metric: CountMetric,
  label: string,
  next: string,
): HistoryFinding | null {
  const previous = report.previous[metric];
  const current = report.current[metric];
  if (previous === null || current === null || !meaningful(previous, current, floors[metric])) return null;
  const isLoss = current < previous;
  const change = `${plainNumber(Math.abs(current - previous))} ${isLoss ? 'fewer' : 'more'}`;
  return {
    metric,
    direction: isLoss ? 'loss' : 'gain',
    previous,
    current,
    title: `${label} ${isLoss ? 'fell' : 'rose'}${previous === 0 ? ' from zero' : ''}`,
    detail: `${plainNumber(previous)} → ${plainNumber(current)} (${change}).${matchedDays(report, metric, isLoss)}`,
    next,
  };
}

/** On how many days the change shows. It takes the same weekdays: people search less at weekends. */
function matchedDays(
  { days, previous, current }: HistoryComparison,
  metric: CountMetric,
  isLoss: boolean,
): string {
  if (days === 1 || weekdayIndex(previous.startDate) !== weekdayIndex(current.startDate)) return '';
  const matching = current.daily.filter((day, index) => {
    const change = day[metric]! - previous.daily[index]![metric]!;
    return isLoss ? change < 0 : change > 0;
  });
  return ` ${isLoss ? 'Lower' : 'Higher'} on ${matching.length} of ${days} matched days.`;
}
