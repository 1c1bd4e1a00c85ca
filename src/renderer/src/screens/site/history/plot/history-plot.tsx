/*
 * Draws one metric over the selected and the comparison period, with the details of one day beside
 * it. A single cursor is made here and given to both the series and the inspector, which is what
 * keeps them on the same day. The middle of the figure depends on the report: a note when neither
 * period has a reading, two values when the period is one day, and lines otherwise.
 */
import {
  type HistoryMetric,
  isSearchMetric,
  metricValue,
  numberFor,
  scopeLabel,
  windowLabel,
} from '#shared/history/history-metrics.ts';
import type { HistoryPeriod, SiteHistory } from '#shared/history/site-history.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { WithDay } from '../day/day-panel.tsx';
import { useDayCursor } from '../day/use-day-cursor.ts';
import { isChange } from '../signals/event-names.ts';
import { type SourceSetting, useOpenSourceSetting } from '../use-open-source-setting.ts';
import { DayInspector } from './day-inspector.tsx';
import styles from './history-plot.module.css';
import { HistorySeries } from './history-series.tsx';
import { TwoDays } from './two-days.tsx';

interface HistoryPlotProps {
  report: SiteHistory;
  metric: HistoryMetric;
  /**
   * Called with a day's date, from the drawing or from the details beside it.
   */
  onInspect(date: string): void;
}

/** One metric day by day, over both periods. */
export function HistoryPlot({ report, metric, onInspect }: HistoryPlotProps) {
  const { days, previous, current, filterScope } = report;
  // Counts from zero, so 28 days have 27 as their last.
  const cursor = useDayCursor(days - 1);
  // One reading on any day of either period is enough for a drawing. Zero counts as a reading;
  // only null doesn't.
  const hasReadings = [...current.daily, ...previous.daily].some(
    (day) => metricValue(day, metric.key) !== null,
  );
  return (
    <WithDay>
      <figure aria-label={`${metric.label} · Selected and comparison periods`}>
        <figcaption>
          <h3 className="strong">{metric.label}</h3>
          <span className="small muted">
            {isSearchMetric(metric)
              ? `Search Console · ${scopeLabel(filterScope)} · Pacific time`
              : 'Google Analytics · Property time'}
          </span>
          <ul className={styles.legend}>
            <LegendEntry period={current} days={days} metric={metric} kind="now" />
            <LegendEntry period={previous} days={days} metric={metric} kind="then" />
          </ul>
        </figcaption>
        {!hasReadings ? (
          <NoReadings report={report} metric={metric} />
        ) : days === 1 ? (
          <TwoDays report={report} metric={metric} />
        ) : (
          <HistorySeries report={report} metric={metric} cursor={cursor} onInspect={onInspect} />
        )}
        <PlotKey report={report} metric={metric} />
      </figure>
      <DayInspector report={report} metric={metric} cursor={cursor} onInspect={onInspect} />
    </WithDay>
  );
}

interface LegendEntryProps {
  period: HistoryPeriod;
  days: number;
  metric: HistoryMetric;
  /**
   * Picks the styles: “now” is the selected period and “then” the comparison.
   */
  kind: 'now' | 'then';
}

/**
 * The metric's coverage is the name of the period's field that holds its number of days. With 25
 * of 28 the entry ends in “(25/28 days)”; a full period has no such note.
 */
function LegendEntry({ period, days, metric: { key, label, coverage }, kind }: LegendEntryProps) {
  // Read from the period itself, not added up from its days.
  const total = metricValue(period, key);
  return (
    <li data-kind={kind}>
      {windowLabel(period)}{' '}
      {total === null ? (
        <NullValue reason={`No ${label.toLowerCase()} reading`} />
      ) : (
        <b className="strong">{numberFor(key, total)}</b>
      )}
      {period[coverage] < days && ` (${period[coverage]}/${days} days)`}
    </li>
  );
}

/** As high as the drawing, so that nothing moves when another metric is chosen. */
function NoReadings({ report, metric }: Omit<HistoryPlotProps, 'onInspect'>) {
  // Asked for before anything is decided, as a hook has to run on every render. It may give
  // nothing, and then the text stands without a button.
  const openSource = useOpenSourceSetting(report.siteUid);
  // Name, setting and property must belong to the same source. The property decides the advice: a
  // linked source suggests other dates, an unlinked one suggests linking it.
  const [name, setting, property]: [string, SourceSetting, string | null] = isSearchMetric(metric)
    ? ['Search Console', 'gsc_property', report.property]
    : ['Google Analytics', 'ga4_property_id', report.ga4Property];
  return (
    <div className={styles.empty}>
      <b className="strong">No readings for {metric.label} in either period</b>
      {property ? (
        <p className="muted">Try another date or select a different metric.</p>
      ) : (
        <>
          <p className="muted">Link {name} to start collecting these figures.</p>
          {openSource && (
            <Button size="small" arrow onClick={() => openSource(setting)}>
              Open {name} settings
            </Button>
          )}
        </>
      )}
    </div>
  );
}

/**
 * Explains only the signs that this drawing has. The note about gaps looks at the selected period
 * alone, because missing days are marked for that one and not for the comparison.
 */
function PlotKey({ report, metric }: Omit<HistoryPlotProps, 'onInspect'>) {
  const { days, previous, current } = report;
  // One total in either period is enough, and zero is one. The hint about keys also needs more
  // than one day, as a single day leaves nowhere to move.
  const hasTotal = [current, previous].some((period) => metricValue(period, metric.key) !== null);
  return (
    <p className={styles.key}>
      {current.signals.events.some(isChange) && (
        <span>
          <span aria-hidden="true">◆ </span>Release or page edit
        </span>
      )}
      {current.daily.some((day) => metricValue(day, metric.key) === null) && (
        <span>Gaps have no reading</span>
      )}
      {metric.key === 'position' && <span>Lower positions are better</span>}
      {metric.key === 'ctrPercent' && <span>pp = percentage points</span>}
      {days > 1 && hasTotal && <span>← → to move · Enter to inspect</span>}
    </p>
  );
}
