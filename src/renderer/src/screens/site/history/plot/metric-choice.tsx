/*
 * Draws one toggle button for each history metric, with the period's total and how it moved. The
 * parent holds the chosen key: a press reports a key through the callback, and the pressed state
 * follows from the props on the next render. Totals and day counts come from the report's current
 * period, while the line under each total is worked out separately and falls back to a reason when
 * there is no movement to show.
 */
import {
  type HistoryMetric,
  type HistoryMetricKey,
  historyMetrics,
  metricValue,
  movement,
  numberFor,
} from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Figure } from '../../../../components/pieces/figure.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { tip } from '../../../../components/pieces/tip.ts';
import styles from './metric-choice.module.css';

interface MetricChoiceProps {
  report: SiteHistory;
  chosen: HistoryMetricKey;
  onPick(key: HistoryMetricKey): void;
}

/** The totals of the period. The pressed one is drawn below. */
export function MetricChoice({ report, chosen, onPick }: MetricChoiceProps) {
  return (
    <div role="group" aria-label="Chart metric" className={styles.metrics}>
      {historyMetrics.map((metric) => {
        const { key, label, description, coverage } = metric;
        // Null means no reading and gets a reason in place of a figure. A total of 0 is a reading
        // and is shown as a number.
        const total = metricValue(report.current, key);
        return (
          <button
            key={key}
            type="button"
            aria-pressed={key === chosen}
            {...tip(description)}
            data-offline-ok=""
            onClick={() => onPick(key)}
          >
            <span className={styles.label}>{label}</span>
            {total === null ? (
              <NullValue reason={`${label} unavailable in the selected period`} />
            ) : (
              <Figure
                complete={report.current[coverage] === report.days}
                {...(key !== chosen && { rank: 'second' })}
              >
                {numberFor(key, total)}
              </Figure>
            )}
            <Change report={report} metric={metric} />
          </button>
        );
      })}
    </div>
  );
}

function Change({ report, metric }: { report: SiteHistory; metric: HistoryMetric }) {
  const { days, current } = report;
  const change = movement(report, metric);
  if (change) return <span className={`${styles.change} ${change.tone}`}>{change.text}</span>;
  // The day count goes first, as it explains a gap best: with 5 known days of 28 it says so even
  // where a total exists. With all days known, a total without a movement gives "No comparison",
  // and no total gives "No reading".
  const known = current[metric.coverage];
  const isTotalKnown = metricValue(current, metric.key) !== null;
  return (
    <span className={styles.change}>
      {known < days ? `${known} of ${plural(days, 'day')}` : isTotalKnown ? 'No comparison' : 'No reading'}
    </span>
  );
}
