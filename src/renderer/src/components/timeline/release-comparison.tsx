/*
 * Compares clicks and impressions in equal windows around one release. compareRelease cuts both
 * windows out of the daily points, adds them up, and words a note on what is lacking; the
 * components then show totals, change and reasons. No state is kept: another release is asked for
 * through onSelect and a longer range through onRangeChange, and the comparison is worked out anew
 * from the props that follow.
 */
import { ArrowRight, Expand } from 'lucide-react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import type { TimelineRange } from '#bridge/records/site-timeline.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { type WindowTotal, windowTotal } from '#shared/timeline/known-values.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { useOpenTarget } from '../../navigation/open-target.ts';
import { formatCalendarDate } from '../format/dates.ts';
import { formatDeltaPct, formatInt } from '../format/figures.ts';
import { Button, LinkButton } from '../pieces/button.tsx';
import { NullValue } from '../pieces/null-value.tsx';
import { SelectField } from '../pieces/select-field.tsx';
import { StatusBadge } from '../pieces/status-badge.tsx';
import styles from './release-comparison.module.css';

/** Days on each side of a release */
const WINDOW = 14;

interface ReleaseComparisonProps {
  releases: readonly ReleaseCard[];
  release: ReleaseCard;
  /**
   * The select works with strings, so ids are turned into text for its options and back into a
   * number here.
   */
  onSelect(id: number): void;
  /**
   * One point a day, oldest first: the first and last of them are taken as the limits of the data.
   */
  daily: readonly TimelinePoint[];
  /** What the days are of: the release's own card can count some of the pages only. */
  counted: string;
  metricLabel: string;
  range: TimelineRange;
  onRangeChange(range: TimelineRange): void;
}

/** The two weeks before a release beside the two after it. The release's own day is in neither. */
export function ReleaseComparison(props: ReleaseComparisonProps) {
  const { releases, release, onSelect, daily, counted, metricLabel, range, onRangeChange } = props;
  const openTarget = useOpenTarget();
  // Needs a real calendar day to count from, which is what hasGoneLive tests for.
  const { before, after, wider, note } = compareRelease(release.release_date, daily, range);
  return (
    <section aria-label="Release comparison" className={styles.comparison}>
      <SelectField
        label="Release"
        aria-label="Select release for A/B comparison"
        data-tip={release.label}
        data-offline-ok=""
        options={releases.map(({ id, release_date, label }) => ({
          value: String(id),
          label: `${formatCalendarDate(release_date)} · ${label}`,
        }))}
        value={String(release.id)}
        onChange={(id) => onSelect(Number(id))}
      />
      <dl>
        <div>
          <dt>Counted</dt>
          <dd>{counted}</dd>
        </div>
        <WindowComparison label={metricLabel} before={before.clicks} after={after.clicks} />
        <WindowComparison label="Impressions" before={before.impressions} after={after.impressions} />
        <div>
          <dt>Freeze</dt>
          <dd>
            {release.frozen ? (
              <StatusBadge tone="warn" icon="freeze" label="Pages frozen" />
            ) : (
              <StatusBadge tone="neutral" label="Not frozen" />
            )}
          </dd>
        </div>
      </dl>
      <footer className="small muted">
        <p>{note}</p>
        {openTarget && (
          <LinkButton
            arrow
            data-offline-ok=""
            onClick={() =>
              openTarget({
                view: 'site',
                siteUid: release.site_uid,
                lens: 'timeline',
                focus: inboxFocus.release(release.id),
              })
            }
          >
            Open its card and verdict
          </LinkButton>
        )}
        {wider && (
          <Button size="small" icon={Expand} onClick={() => onRangeChange(wider)}>
            {wider === '90d' ? 'Show 90 days' : 'Use widest range'}
          </Button>
        )}
      </footer>
    </section>
  );
}

/** Whether there is a day to compare around. Older records may hold any text for one. */
export function hasGoneLive({
  awaitingDeployment,
  release_date,
}: Pick<ReleaseCard, 'awaitingDeployment' | 'release_date'>): boolean {
  // Both must hold: a release still awaiting deployment is refused even if it already carries a
  // valid date.
  return !awaitingDeployment && isIsoDate(release_date);
}

/**
 * The two totals stand apart: clicks can be unavailable while impressions are known.
 */
interface ComparedWindow {
  clicks: WindowTotal;
  impressions: WindowTotal;
}

/**
 * A release on the 15th compares the 1st to the 14th with the 16th to the 29th, 14 days on each
 * side.
 */
export function compareRelease(day: string, daily: readonly TimelinePoint[], range: TimelineRange) {
  const first = addDays(day, -WINDOW);
  const last = addDays(day, WINDOW);
  // The start is included and the end is not, which is why the later window ends a day past its
  // last. ISO dates sort as text in calendar order, so plain string comparison is enough.
  const between = (from: string, until: string) => daily.filter(({ end }) => end >= from && end < until);
  const pointsBefore = between(first, day);
  const pointsAfter = between(addDays(day, 1), addDays(last, 1));
  // The length of a full window goes along with the values, as their own number can't tell that
  // days are lacking.
  const totals = (points: readonly TimelinePoint[]): ComparedWindow => ({
    clicks: windowTotal(
      points.map((point) => point.clicks),
      WINDOW,
    ),
    impressions: windowTotal(
      points.map((point) => point.impressions),
      WINDOW,
    ),
  });
  // Both are undefined without any points; then neither limit is mentioned in the note and no
  // wider range is offered.
  const dataStart = daily[0]?.end;
  const dataEnd = daily.at(-1)?.end;
  const isHistoryNeeded = dataStart !== undefined && first < dataStart;
  // Looks only at points that exist. Days beyond either end of the data have no point here and are
  // covered by the two sentences on start and follow-up.
  const isIncomplete = [...pointsBefore, ...pointsAfter].some(
    ({ clicks, impressions }) => clicks === null || impressions === null,
  );
  const note = [
    `${WINDOW} days before and after, excluding release day.`,
    ...(isHistoryNeeded ? [`The comparison starts on ${formatDay(first)}.`] : []),
    ...(dataEnd && last > dataEnd ? [`The full follow-up needs data through ${formatDay(last)}.`] : []),
    ...(isIncomplete ? ['Missing days leave a total unavailable.'] : []),
  ];
  // A wider range is offered only for days lacking before the release. Days lacking after it are
  // mentioned in the note but bring no button.
  return {
    before: totals(pointsBefore),
    after: totals(pointsAfter),
    wider: isHistoryNeeded && dataEnd ? widerRange(range, first, dataEnd) : null,
    note: note.join(' '),
  };
}

function widerRange(range: TimelineRange, first: string, dataEnd: string): TimelineRange | null {
  if (range === 'all') return null;
  // Ninety days that begin on the first compared day end 89 days later. If the data ends by then,
  // '90d' reaches back far enough; one day more and only 'all' does. From '90d' the next step is
  // 'all' in either case.
  return range === '28d' && dataEnd < addDays(first, 90) ? '90d' : 'all';
}

interface WindowComparisonProps {
  label: string;
  before: WindowTotal;
  after: WindowTotal;
}

export function WindowComparison({ label, before, after }: WindowComparisonProps) {
  // The later total goes first, the one it is measured against second. Without a result the badge
  // is left out.
  const change = formatDeltaPct(after.total, before.total);
  return (
    <div>
      <dt>{label}</dt>
      <dd className="num">
        <span className="unseen">Before</span>
        <Total window={before} side="before" />
        <ArrowRight aria-hidden="true" />
        <span className="unseen">After</span>
        <Total window={after} side="after" />
        {change && <StatusBadge tone={change.tone} label={change.text} />}
      </dd>
    </div>
  );
}

function Total({ window, side }: { window: WindowTotal; side: 'before' | 'after' }) {
  return window.total === null ? <NullValue reason={windowReason(window, side)} /> : formatInt(window.total);
}

/**
 * Days outside the range are told first, since they would otherwise be counted as unknown. With 9
 * days it reads "Only 9 of 14 days before the release are in this range"; with all 14 and 11 of
 * them known, "3 of 14 days after the release are unknown".
 */
export function windowReason({ days, knownDays }: WindowTotal, side: 'before' | 'after'): string {
  return days < WINDOW
    ? `Only ${days} of ${WINDOW} days ${side} the release are in this range`
    : `${WINDOW - knownDays} of ${WINDOW} days ${side} the release are unknown`;
}
