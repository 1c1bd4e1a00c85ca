/*
 * Draws a row of toggle buttons that double as totals for the chart's lines. The current mode and
 * totals come in with the series; from these it is worked out which buttons exist, which look
 * pressed and which mode a press leads to. Nothing is stored here: a press hands the next mode to
 * onMode, and the buttons change only once a new series comes back down. A button that has no next
 * mode is disabled.
 */
import { Check, Pin, PinOff } from 'lucide-react';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { formatInt, plural } from '../format/figures.ts';
import { Button } from '../pieces/button.tsx';
import { Figure } from '../pieces/figure.tsx';
import { NullValue } from '../pieces/null-value.tsx';
import type { SeriesField, SeriesMode, SeriesSummary, ShownSeries } from './chart-series.ts';
import styles from './metric-strip.module.css';

interface MetricStripProps {
  series: ShownSeries;
  hasGa4: boolean;
  /**
   * Length of the range, against which the known days of a line are measured.
   */
  days: number;
  pinned: TimelinePoint | null;
  onUnpin(): void;
  /**
   * Gets the mode to switch to, which is seldom named after the pressed button: hiding clicks in
   * 'both' asks for 'ga4Sessions'.
   */
  onMode(mode: SeriesMode): void;
}

/** Which lines are drawn, and what each adds up to. */
export function MetricStrip({ series, hasGa4, days, pinned, onUnpin, onMode }: MetricStripProps) {
  return (
    <div role="group" aria-label="Series to plot and totals over known days" className={styles.strip}>
      {metricToggles(series, hasGa4).map(({ next, ...toggle }) => (
        <MetricToggle
          key={toggle.field}
          {...toggle}
          summary={series.totals[toggle.field]}
          days={days}
          onToggle={next ? () => onMode(next) : undefined}
        />
      ))}
      <div className={styles.pin}>
        {pinned ? (
          <Button look="quiet" size="small" icon={PinOff} data-offline-ok="" onClick={onUnpin}>
            Unpin {formatDay(pinned.end)}
          </Button>
        ) : (
          <span className="small muted">
            <Pin /> Click a point to compare
          </span>
        )}
      </div>
    </div>
  );
}

interface ToggleRule {
  field: SeriesField;
  label: string;
  visible: boolean;
  /** What a press shows; undefined where it can do nothing */
  next: SeriesMode | undefined;
  hint: string;
}

/**
 * Each button looks up its next mode by the current one. From 'both', clicks leads to
 * 'ga4Sessions' and sessions to 'clicks', so the pressed line goes and the other stays. From a
 * single line, the button of the other one leads back to 'both'.
 */
export function metricToggles(series: ShownSeries, hasGa4: boolean): ToggleRule[] {
  const { mode, mainKey, showMain, showSessions, isBrandMissing, metricLabel, totals } = series;
  // Counts days with a value, not clicks, so a range of recorded zeros still leaves the button
  // usable.
  const hasClicks = totals.clicks.known > 0;
  // The main line can be another than clicks, so showMain alone isn't enough. When clicks are the
  // only line drawn, the button gets no next mode even in 'both', since hiding them would empty
  // the chart.
  const showsClicks = showMain && mainKey === 'clicks';
  const toggles: ToggleRule[] = [
    {
      field: 'clicks',
      label: metricLabel,
      visible: showsClicks,
      next:
        hasClicks && !(showsClicks && !showSessions)
          ? ({ both: 'ga4Sessions', impressions: 'clicks', ga4Sessions: 'both', clicks: undefined } as const)[
              mode
            ]
          : undefined,
      hint: clicksHint(hasClicks, isBrandMissing),
    },
  ];
  // Unlike the other two, sessions need no known day to get their button or to be pressed. The
  // last line standing can't be switched off here either.
  if (hasGa4) {
    toggles.push({
      field: 'ga4Sessions',
      label: 'GA4 organic sessions',
      visible: showSessions,
      next:
        showSessions && !showMain
          ? undefined
          : ({ both: 'clicks', impressions: 'ga4Sessions', clicks: 'both', ga4Sessions: undefined } as const)[
              mode
            ],
      hint: 'Show or hide GA4 organic sessions on the chart',
    });
  }
  // Impressions stand alone on the chart. Pressing them again leads to 'both', whichever mode came
  // before, and with neither clicks nor GA4 to return to the button does nothing.
  if (totals.impressions.known > 0) {
    const isShown = mode === 'impressions';
    toggles.push({
      field: 'impressions',
      label: 'Impressions',
      visible: isShown,
      next: hasClicks || hasGa4 ? (isShown ? 'both' : 'impressions') : undefined,
      hint: isShown ? 'Return to the traffic chart' : 'View impressions on their own scale',
    });
  }
  return toggles;
}

function clicksHint(hasClicks: boolean, isBrandMissing: boolean): string {
  // Comes first because the button is then disabled, whatever the brand terms are.
  if (!hasClicks) return 'No clicks reported in this range';
  return isBrandMissing
    ? 'Clicks attributed to reported queries. These include brand searches until you set brand terms.'
    : 'Show or hide clicks on the chart';
}

interface MetricToggleProps {
  field: SeriesField;
  label: string;
  summary: SeriesSummary;
  days: number;
  visible: boolean;
  onToggle: (() => void) | undefined;
  hint: string;
}

/**
 * A null total shows as missing, while 0 is a figure like any other. With 25 known days out of 28
 * the figure is marked incomplete and the line below reads "25 of 28 days"; with all 28 it reads
 * "28 days".
 */
export function MetricToggle({ field, label, summary, days, visible, onToggle, hint }: MetricToggleProps) {
  const { known, total } = summary;
  return (
    <button
      type="button"
      className={styles.toggle}
      aria-pressed={visible}
      disabled={!onToggle}
      data-tip={hint}
      data-offline-ok=""
      onClick={onToggle}
    >
      <span className={styles.label}>
        {visible && <Check />}
        {visible && <i data-field={field} />}
        {label}
      </span>
      <span className="unseen">Total over recorded days</span>
      {total === null ? (
        <NullValue reason="No reported values in this range" />
      ) : (
        <Figure complete={known === days} {...(field !== 'clicks' && { rank: 'second' })}>
          {formatInt(total)}
        </Figure>
      )}
      <span className="small muted">
        {known === days ? plural(days, 'day') : `${formatInt(known)} of ${plural(days, 'day')}`}
      </span>
    </button>
  );
}
