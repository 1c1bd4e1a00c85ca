/*
 * Builds the whole timeline section, with its chart, totals, tables, release comparison and
 * replay. Daily rows become a model, the model and the chosen mode decide which lines are shown,
 * and those lines decide how high the scales must reach. The results travel on as one content
 * object, which is null while loading, when the model is empty or when there is no domain. The
 * selected release and the inspected point are held here so that the parts agree on them. Opening
 * replay shuts comparison and the other way round, and during replay the ordinary chart stays
 * mounted but hidden.
 */
import { Clock, GitCompareArrows } from 'lucide-react';
import { type ReactNode, useCallback, useId, useMemo, useRef, useState } from 'react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import type {
  ContentHashPin,
  DailyTimelinePoint,
  SiteTimeline,
  TimelineRange,
} from '#bridge/records/site-timeline.ts';
import type { HolidayCoverage, TimelineHoliday } from '#shared/daemon-registry/holidays.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import { type WhoseSearches, type WhoseVisits, wholeOf } from '#shared/search/whose-figures.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { describeTimeline } from '#shared/timeline/describe-timeline.ts';
import { buildTimelineModel } from '#shared/timeline/timeline-model.ts';
import { useContainerWidth } from '../charts/use-container-width.ts';
import { Button } from '../pieces/button.tsx';
import { Choice } from '../pieces/choice.tsx';
import { Section } from '../pieces/section.tsx';
import { WhoseFigures } from '../site/whose-figures.tsx';
import { type ChartContent, ChartDrawing } from './chart-drawing.tsx';
import { ChartFoot } from './chart-foot.tsx';
import { chartScales } from './chart-scales.ts';
import { type SeriesMode, shownSeries } from './chart-series.ts';
import styles from './flight-recorder-chart.module.css';
import { HoverCard } from './hover-card.tsx';
import { MetricStrip } from './metric-strip.tsx';
import { hasGoneLive, ReleaseComparison } from './release-comparison.tsx';
import { ReleaseReplay } from './release-replay.tsx';
import { type ChartAlertEvent, chartAlertMarkers } from './timeline-alerts.ts';
import { usePointInspection } from './use-point-inspection.ts';

const RANGES: readonly { value: TimelineRange; label: string }[] = [
  { value: '28d', label: '28d' },
  { value: '90d', label: '90d' },
  { value: '16m', label: '16m' },
  { value: 'all', label: 'All' },
];

export interface FlightRecorderChartProps {
  series: readonly DailyTimelinePoint[];
  filterScope?: string | undefined;
  /** Whose the totals are, where they aren't the site's own */
  whose?: WhoseSearches & WhoseVisits;
  /** Whether the chart is on screen */
  active?: boolean;
  segmentClassification?: SiteTimeline['segmentClassification'] | undefined;
  /**
   * Every card, live or not. Those that have gone live are picked out inside for marks, comparison
   * and replay; the others reach the chart only through its freezes.
   */
  releases: readonly ReleaseCard[];
  contentPins: readonly ContentHashPin[];
  range: TimelineRange;
  onRangeChange(range: TimelineRange): void;
  /** The latest final Search Console day */
  finalDataDate?: string | null;
  /** Today, as Search Console counts its days */
  asOfDate?: string | null;
  emptyTitle?: string | null;
  emptyReason?: string | null;
  /** What brings figures. */
  emptyAction?: ReactNode;
  /** Nothing has been read yet. */
  loading?: boolean;
  annotations?: readonly TimelineAnnotation[];
  holidays?: readonly TimelineHoliday[];
  holidayCoverage?: HolidayCoverage | null;
  alertEvents?: readonly ChartAlertEvent[];
}

/**
 * One shared array for all the defaults. A fresh [] in the parameters would be a new value at each
 * render, which would rerun the memos that depend on it and redraw the memoised foot.
 */
const NOTHING: readonly never[] = [];

/** What happened to a site's clicks, when which change went live, and what else was going on. */
export function FlightRecorderChart({
  series: rows,
  filterScope,
  whose = {},
  active = true,
  segmentClassification,
  releases: cards,
  contentPins,
  range,
  onRangeChange,
  finalDataDate = null,
  asOfDate = null,
  emptyTitle,
  emptyReason,
  emptyAction,
  loading = false,
  annotations = NOTHING,
  holidays = NOTHING,
  holidayCoverage = null,
  alertEvents = NOTHING,
}: FlightRecorderChartProps) {
  const releases = useMemo(() => cards.filter(hasGoneLive), [cards]);
  const [seriesMode, setSeriesMode] = useState<SeriesMode>('both');
  const [isComparing, setComparing] = useState(false);
  const [isReplayOpen, setReplayOpen] = useState(false);
  // The initial value is read on the first render only. If the releases arrive later this stays
  // undefined, and the lookup of the selected release falls back to the first one.
  const [selectedId, setSelectedId] = useState(releases[0]?.id);
  const [isTableOpen, setTableOpen] = useState(false);
  const plot = useRef<HTMLDivElement>(null);
  /** Takes the keyboard over from what goes away when it is pressed. */
  const comparisonButton = useRef<HTMLButtonElement>(null);
  // Used as long as the hook has no width to give, so that the scales can be computed from the
  // first render on.
  const width = useContainerWidth(plot) ?? 920;
  const summaryId = useId();

  const model = useMemo(
    () => buildTimelineModel(rows, { finalDataDate, asOfDate }),
    [rows, finalDataDate, asOfDate],
  );
  const missingTerms = segmentClassification?.missingTerms ?? NOTHING;
  const series = useMemo(
    () => shownSeries(model, seriesMode, missingTerms),
    [model, seriesMode, missingTerms],
  );
  const { domainStart, domainEnd, points, grain, lag, hasGa4 } = model;
  // A new object at each render would defeat the memo of the chart foot, which receives the domain
  // as a prop. Both ends must be known, or there is no domain at all.
  const domain = useMemo(
    () => (domainStart && domainEnd ? { start: domainStart, end: domainEnd } : null),
    [domainStart, domainEnd],
  );
  // Only the lines that are shown set the height of the axis. If clicks peak at 40 and sessions at
  // 900, hiding the sessions lets the clicks fill the plot instead of lying flat along the
  // baseline.
  const scales = useMemo(() => {
    const drawn = points.flatMap((point) => [
      series.showMain ? point[series.mainKey] : null,
      series.showSessions ? point.ga4Sessions : null,
    ]);
    // Starts from 0 and reads unknown values as 0: null, 12 and 40 give 40, and no points at all
    // give 0, where spreading an empty list into Math.max would give minus infinity.
    const largest = drawn.reduce<number>((most, value) => Math.max(most, value ?? 0), 0);
    return chartScales(width, { start: domainStart, end: domainEnd }, largest);
  }, [width, domainStart, domainEnd, points, series]);
  // The null check on domain has to stay in this flag: TypeScript narrows domain through it, and
  // the content, the note and the replay test below read domain.start without a check of their
  // own.
  const isShown = !loading && !model.isEmpty && domain !== null;
  // Waits for a chart that is shown, as the markers are placed with the domain test of the scales,
  // which is false for every day when there is no range.
  const alertMarkers = useMemo(
    () => (isShown ? chartAlertMarkers(alertEvents, scales.inDomain) : NOTHING),
    [isShown, alertEvents, scales],
  );
  const content: ChartContent | null = isShown
    ? {
        model,
        domain,
        series,
        scales,
        releases,
        freezes: cards,
        contentPins,
        notes: annotations,
        holidays,
        alertMarkers,
      }
    : null;
  // Takes the same points and series as the drawing, so what is inspected, pinned and announced is
  // what can be seen.
  const inspection = usePointInspection(points, series);

  // A selected id that is no longer among the live releases gives way to the first one. With no
  // live release this is undefined, and the comparison isn't rendered even if its flag is set.
  const selected = releases.find(({ id }) => id === selectedId) ?? releases[0];
  // Only searches are counted by country, and there may be nothing but visits.
  const scope = filterScope && series.totals.impressions.known > 0 && scopeLabel(filterScope);
  // A range of a single day has nothing to step through. If the range shrinks to that while replay
  // is open, the flag stays set but the ordinary chart comes back.
  const canReplay = isShown && domain.start < domain.end;
  const isReplaying = canReplay && isReplayOpen;
  // The note above the ordinary chart ends with the last daily row, while replay names the end of
  // the domain.
  const shownEnd = isReplaying ? domainEnd : model.daily.at(-1)?.end;

  function selectRange(next: TimelineRange) {
    // The inspected point belongs to the old range, so it is let go before the new one is asked
    // for.
    inspection.clear();
    onRangeChange(next);
  }
  // Opens the comparison on a given release, both from a mark in the drawing and from replay. The
  // empty dependency list is right because state setters keep their identity.
  const compare = useCallback((id: number) => {
    setSelectedId(id);
    setReplayOpen(false);
    setComparing(true);
  }, []);
  // Taken out so that press depends on this function alone and not on the whole inspection object.
  const { togglePin } = inspection;
  const press = useCallback(
    (index: number) => {
      // Arrow keys, Enter and Escape are heard by the plot, so a press with the pointer must leave
      // the focus there for the keyboard to carry on. Without preventScroll the page could jump to
      // the top of the chart.
      plot.current?.focus({ preventScroll: true });
      togglePin(index);
    },
    [togglePin],
  );

  return (
    <Section
      title="Timeline"
      note={
        isShown &&
        `${formatDay(domain.start)} – ${formatDay(shownEnd!)}${scope ? ` · Search Console · ${scope}` : ''}`
      }
      actions={
        <>
          {canReplay && (
            <Button
              look="quiet"
              size="small"
              icon={Clock}
              aria-pressed={isReplaying}
              tip="Step through daily search, traffic and releases"
              data-offline-ok=""
              onClick={() => {
                setReplayOpen(!isReplayOpen);
                setComparing(false);
                // The plot is about to be hidden under the pointer, so the hovered point is let go
                // here.
                inspection.hover(null);
              }}
            >
              Release replay
            </Button>
          )}
          <Button
            ref={comparisonButton}
            look="quiet"
            size="small"
            icon={GitCompareArrows}
            aria-pressed={isComparing}
            disabled={releases.length === 0 && 'Log a release to compare performance'}
            tip="Compare the 14 days either side of a release"
            data-offline-ok=""
            onClick={() => {
              setReplayOpen(false);
              setComparing(!isComparing);
            }}
          >
            Compare before vs after release
          </Button>
          <Choice label="Timeline window" options={RANGES} value={range} onChange={selectRange} />
        </>
      }
    >
      {isComparing && selected && !loading && (
        <ReleaseComparison
          releases={releases}
          release={selected}
          onSelect={setSelectedId}
          daily={model.daily}
          counted={[wholeOf(whose), scope].filter(Boolean).join(' · ')}
          metricLabel={series.metricLabel}
          range={range}
          onRangeChange={(next) => {
            selectRange(next);
            comparisonButton.current?.focus();
          }}
        />
      )}
      {isReplaying && (
        <ReleaseReplay
          key={`${range} ${domain.start} ${domain.end} ${filterScope}`}
          model={model}
          metricLabel={series.metricLabel}
          filterScope={filterScope}
          releases={releases}
          active={active}
          onReleaseChange={setSelectedId}
          onCompare={(id) => {
            // This unmounts the replay together with the button that was pressed, which would
            // leave the keyboard without a focused element.
            compare(id);
            comparisonButton.current?.focus();
          }}
        />
      )}
      {isShown && <WhoseFigures {...whose} />}
      {isShown && !isReplaying && (
        <MetricStrip
          series={series}
          hasGa4={hasGa4}
          days={model.rangeDays}
          pinned={inspection.pinned}
          onUnpin={() => {
            // Focus goes back to the plot, so the arrow keys go on working once the pin is gone.
            inspection.unpin();
            plot.current?.focus({ preventScroll: true });
          }}
          onMode={setSeriesMode}
        />
      )}
      <div hidden={isReplaying}>
        {isShown && grain === 'weekly' && (
          <p className="small muted">
            Each point is a 7-day total. Gaps mark incomplete weeks. Totals above include all recorded days.
          </p>
        )}
        <div
          ref={plot}
          className={styles.plot}
          {...(isShown && {
            role: 'group',
            tabIndex: 0,
            'aria-label': `${series.plotLabel} timeline. Use the left and right arrow keys to read each ${grain === 'weekly' ? 'week' : 'day'}. Enter pins a point for comparison. Escape clears it.`,
            'aria-describedby': summaryId,
            onKeyDown: inspection.onKeyDown,
            // Blur bubbles in React, so focus leaving a control inside the plot ends the hover as
            // well.
            onBlur: () => inspection.hover(null),
          })}
        >
          {content ? (
            <>
              <ChartDrawing
                {...content}
                selectedReleaseId={isComparing && selected ? selected.id : null}
                onSelectRelease={compare}
                inspection={inspection}
                onPress={press}
              />
              {inspection.inspected && (
                <HoverCard
                  point={inspection.inspected}
                  comparing={inspection.comparing}
                  isPinned={inspection.inspected === inspection.pinned}
                  series={series}
                  hasGa4={hasGa4}
                  lag={lag}
                  scales={scales}
                  releases={releases}
                  freezes={cards}
                />
              )}
            </>
          ) : (
            <NoChart loading={loading} title={emptyTitle} reason={emptyReason} action={emptyAction} />
          )}
        </div>
        {content && (
          <>
            <p id={summaryId} className="unseen">
              {series.showMain && series.mainKey === 'clicks'
                ? describeTimeline(model, series.metricLabel)
                : `${series.plotLabel} over ${model.rangeDays} days. Values are available in the following table.`}
            </p>
            <p className="unseen" aria-live="polite">
              {inspection.announcement}
            </p>
            <ChartFoot
              {...content}
              holidayCoverage={holidayCoverage}
              isTableOpen={isTableOpen}
              onTable={setTableOpen}
            />
          </>
        )}
      </div>
    </Section>
  );
}

interface NoChartProps {
  loading: boolean;
  title: string | null | undefined;
  reason: string | null | undefined;
  action: ReactNode;
}

/** While it loads it is as tall as the chart with its totals and legend, so that nothing below moves. */
function NoChart({ loading, title, reason, action }: NoChartProps) {
  if (loading) {
    return (
      <p role="status" aria-busy="true" className={styles.state}>
        Loading the timeline…
      </p>
    );
  }
  // Wording from the caller comes first. Null and undefined both fall back to the general text,
  // but an empty string would be shown as it is.
  return (
    <div role="status" className={styles.state}>
      <p className="strong">{title ?? 'No data for this range'}</p>
      <p className="muted prose">
        {reason ??
          'Search Console has no clicks or impressions recorded for these days. Run a Free Snapshot (US$0) or the 16-month backfill to fill them.'}
      </p>
      {action}
    </div>
  );
}
