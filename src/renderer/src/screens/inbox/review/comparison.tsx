/*
 * Shows the clicks of a previous and a latest period as two bars on one scale, under a sentence
 * that gives the change. The change is taken from the period as it comes, not worked out from the
 * two figures.
 */
import { windowLabel } from '#shared/history/history-metrics.ts';
import type { ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import { formatInt } from '../../../components/format/figures.ts';
import styles from './evidence.module.css';

interface ComparisonProps {
  days: 7 | 28;
  period: ReviewWindow;
}

/** One page's clicks in two periods of equal length. */
export function Comparison({ days, period }: ComparisonProps) {
  const { clicksChange: change, preClicks, postClicks } = period;
  // The 1 keeps the widths from being 0 / 0 when neither period has clicks. With 40 and 30 clicks
  // the bars are 100% and 75% wide.
  const most = Math.max(preClicks, postClicks, 1);
  // Follows the signed number: "0 clicks gained or lost", "−1 click", "+5 clicks".
  const words = change === 0 ? 'clicks gained or lost' : Math.abs(change) === 1 ? 'click' : 'clicks';
  const bar = (label: string, dates: string, clicks: number) => (
    <div className={styles.period}>
      <span>
        {label} <span className="muted">{dates}</span>
      </span>
      <b className="num">{formatInt(clicks)}</b>
      <span className={styles.bar} style={{ width: `${(100 * clicks) / most}%` }} />
    </div>
  );
  return (
    <div role="group" aria-label={`${days}-day comparison`} className={styles.comparison}>
      <p>
        <b className={styles.change}>{signed(change)}</b> {words} over {days} days
      </p>
      {bar('Previous', windowLabel({ startDate: period.preStart, endDate: period.preEnd }), preClicks)}
      {bar('Latest', windowLabel({ startDate: period.postStart, endDate: period.postEnd }), postClicks)}
    </div>
  );
}

/** With a true minus, which is as wide as the plus. */
export function signed(change: number): string {
  // formatInt gets the absolute value, so the sign comes from here alone and zero has none.
  return `${change < 0 ? '−' : change > 0 ? '+' : ''}${formatInt(Math.abs(change))}`;
}
