/*
 * Shows the figures of one inspected day or week in a card beside its point, with the change from
 * a second point when one is compared. The chart's scales give the card its place. Each row then
 * formats its value and difference, or gives the reason why the value is missing, and a badge
 * names a release in that time or else marks a freeze. The card is hidden from assistive
 * technology.
 */
import { Pin } from 'lucide-react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import type { Known } from '#shared/timeline/known-values.ts';
import { type LagBand, NO_FINAL_SEARCH_DAY } from '#shared/timeline/timeline-model.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { formatInt, formatPosition } from '../format/figures.ts';
import { NullValue } from '../pieces/null-value.tsx';
import { StatusBadge } from '../pieces/status-badge.tsx';
import type { ChartScales } from './chart-scales.ts';
import type { ShownSeries } from './chart-series.ts';
import { pointDelta } from './describe-point.ts';
import styles from './hover-card.module.css';
import { unknownReason } from './unknown-reason.ts';

interface HoverCardProps {
  point: TimelinePoint;
  comparing: TimelinePoint | null;
  isPinned: boolean;
  series: ShownSeries;
  hasGa4: boolean;
  lag: LagBand | null;
  scales: ChartScales;
  /** Those that can be compared */
  releases: readonly ReleaseCard[];
  /** Every one: a release that isn't live yet freezes its pages too. */
  freezes: readonly ReleaseCard[];
}

/** Every figure of one day or week, and why the missing ones are missing. */
export function HoverCard(props: HoverCardProps) {
  const { point, comparing, isPinned, series, hasGa4, lag, scales } = props;
  const x = scales.xForDate(point.end);
  // Past the middle the card is placed from the right edge, so it opens towards the side with more
  // room.
  const isFlipped = x > scales.width / 2;
  // The distance from the chosen edge, 12 beyond the point: at x 700 in a width of 920 it is 220 +
  // 12 = 232 from the right. The cap leaves 300 for the card, and the floor of 0 holds when the
  // chart is narrower than that.
  const inset = Math.max(0, Math.min(scales.width - 300, (isFlipped ? scales.width - x : x) + 12));
  // Clicks and impressions each have their own number of known days, so that number is left for
  // the row to pass.
  const searchReason = (knownDays: number) => unknownReason(point, knownDays, 'Search Console', lag);
  return (
    <div className={styles.card} style={{ [isFlipped ? 'right' : 'left']: inset }} aria-hidden="true">
      {comparing && <p className="small muted">Change from {formatDay(comparing.end)}</p>}
      <header>
        {isPinned && <Pin />}
        <PointDate point={point} />
        <PointBadge {...props} />
      </header>
      <dl>
        <Row
          label={series.metricLabel}
          sign={series.mainKey === 'clicks' ? 'main' : 'dim'}
          value={point.clicks}
          prior={comparing?.clicks}
          reason={searchReason(point.clicksKnownDays)}
        />
        <Row
          label="Impressions"
          sign={series.mainKey === 'impressions' ? 'main' : 'dim'}
          value={point.impressions}
          prior={comparing?.impressions}
          reason={searchReason(point.impressionsKnownDays)}
        />
        <Row
          label="Avg position"
          sign="hollow"
          value={point.position}
          prior={comparing?.position}
          decimals={1}
          note={point.positionMethod === 'mean' ? '(plain mean)' : undefined}
          reason={positionReason(point, lag)}
        />
        {hasGa4 && (
          <Row
            label="GA4 organic"
            sign="dash"
            value={point.ga4Sessions}
            prior={comparing?.ga4Sessions}
            reason={unknownReason(point, point.ga4KnownDays, 'GA4', lag)}
          />
        )}
      </dl>
      {point.clicksKnownDays < point.span && point.span === 7 && (
        <p className="small muted">Partial week: {point.clicksKnownDays} of 7 days known</p>
      )}
    </div>
  );
}

export function PointDate({ point: { start, end, span } }: { point: TimelinePoint }) {
  return (
    <span className="strong">
      {span === 7 && (
        <>
          <time dateTime={start}>{formatDay(start)}</time> to{' '}
        </>
      )}
      <time dateTime={end}>{formatDay(end)}</time>
    </span>
  );
}

function PointBadge({ point: { start, end }, releases, freezes }: HoverCardProps) {
  // A release within the point takes precedence over a freeze. If a week holds several, the first
  // in the order of the list is named.
  const release = releases.find(({ release_date }) => release_date >= start && release_date <= end);
  if (release) return <StatusBadge tone="data" icon="none" label={release.label.slice(0, 18)} />;
  // A freeze runs from the release day to the post-crawl read, or without an end while that date
  // is null. Only an overlap is needed: a freeze from 3 to 20 March marks the week of 9 to 15
  // March, although neither of its ends lies in it.
  const isFrozen = freezes.some(
    ({ freeze_active, release_date, post_crawl_read_date: last }) =>
      freeze_active && release_date <= end && (last === null || last >= start),
  );
  return isFrozen && <StatusBadge tone="warn" icon="freeze" label="Frozen" />;
}

interface RowProps {
  label: string;
  sign: 'main' | 'dim' | 'hollow' | 'dash';
  value: Known;
  prior: Known | undefined;
  decimals?: 0 | 1;
  note?: string | undefined;
  /**
   * Shown only in place of a null value.
   */
  reason: string;
}

function Row({ label, sign, value, prior, decimals = 0, note, reason }: RowProps) {
  const format = decimals === 0 ? formatInt : formatPosition;
  // Null when either side is unknown, which leaves the change out. A difference of zero isn't null
  // and is still shown.
  const delta = pointDelta(value, prior, decimals);
  return (
    <div>
      <dt data-sign={sign}>{label}</dt>
      <dd className="num">
        {value === null ? <NullValue reason={reason} /> : format(value)}
        {delta !== null && <span className="muted">{delta}</span>}
        {value !== null && note && <span className="muted">{note}</span>}
      </dd>
    </div>
  );
}

function positionReason({ span, end }: TimelinePoint, lag: LagBand | null): string {
  // Weeks are answered before the lag is looked at, so a week that reaches into it gets this
  // wording too.
  if (span === 7) return 'No position known in this week';
  return lag && end >= lag.from ? NO_FINAL_SEARCH_DAY : 'No Search Console data for this day';
}
