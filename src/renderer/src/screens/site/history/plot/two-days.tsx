/*
 * Lists the previous day and then the current one, each with its reading and, for metrics other
 * than position, a bar. Both bars share one scale, so their widths can be compared.
 */
import { type HistoryMetric, metricValue } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { plotScale } from './plot-scale.ts';
import { SingleValue } from './single-value.tsx';
import styles from './two-days.module.css';

/** Instead of lines, when each period is a single day. */
export function TwoDays({ report, metric }: { report: SiteHistory; metric: HistoryMetric }) {
  const days = [report.previous, report.current].map(({ daily }) => daily[0]!);
  const values = days.map((day) => metricValue(day, metric.key));
  // The maximum is a rounded ceiling, not the larger value: 37 and 12 clicks give 40, so bars of
  // 92.5% and 30%.
  const { max } = plotScale(metric.key, values);
  return (
    <dl className={styles.days}>
      {days.map((day, index) => {
        // The assertion changes nothing at run time: a missing reading is still null here.
        const value = values[index]!;
        return (
          <div key={day.date}>
            <dt>{formatCalendarDate(day.date)}</dt>
            <dd>
              <SingleValue day={day} metric={metric} />
            </dd>
            {metric.key !== 'position' && value !== null && (
              <i aria-hidden="true" style={{ width: `${(100 * value) / max}%` }} />
            )}
          </div>
        );
      })}
    </dl>
  );
}
