import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';
import type { ExperimentCheckpoint, ExperimentPeriod } from '#shared/history/site-experiments.ts';
import { sumOf } from '#shared/sum.ts';
import { CHECKPOINTS, comparableDays, periodsAround } from '../../releases/checkpoints.ts';
import { GSC_LAG_DAYS } from '../../releases/read-back.ts';
import type { SiteDays } from '../../releases/site-days.ts';
import type { SearchProperty } from '../../sites/search-property.ts';

export interface MeasuredRelease {
  property: SearchProperty | null;
  /** Null without a property. */
  siteDays: SiteDays | null;
  release: ReleaseRow;
  /** Why there is nothing to compare, whatever the figures. */
  blockedBy: Extract<ExperimentCheckpoint['state'], 'awaiting_deployment' | 'changed'> | null;
  /** The days of the site's other releases. */
  otherDays: readonly string[];
}

/** Clicks and impressions in as many days before a release as after it. Its own day counts for neither. */
export function releaseCheckpoints(gsc: GscStore, measured: MeasuredRelease): ExperimentCheckpoint[] {
  const { property, siteDays, release, blockedBy, otherDays } = measured;
  const day = release.release_date;
  const known = property && siteDays ? knownDays(gsc, property, siteDays, release) : [];
  const through = property?.dataThrough ?? null;
  return CHECKPOINTS.map((days) => {
    const periods = periodsAround(day, days);
    const [before, after] = [periods.before, periods.after].map((period) =>
      experimentPeriod(known, period, days),
    ) as [ExperimentPeriod, ExperimentPeriod];
    const isWhole = before.knownDays === days && after.knownDays === days;
    const isOver = through !== null && through >= after.endDate;
    return {
      days,
      state:
        blockedBy ?? (property === null ? 'unlinked' : isWhole ? 'ready' : isOver ? 'incomplete' : 'waiting'),
      before,
      after,
      readyDate: addDays(after.endDate, GSC_LAG_DAYS),
      otherReleases: otherDays.filter((other) => other >= before.startDate && other <= after.endDate).length,
    };
  });
}

function knownDays(
  gsc: GscStore,
  property: SearchProperty,
  { touchedBy }: SiteDays,
  release: ReleaseRow,
): PropertyDay[] {
  const releaseDate = release.release_date;
  const { before, after } = periodsAround(releaseDate, CHECKPOINTS.at(-1)!);
  const whole = comparableDays(gsc, property, release);
  const days = touchedBy({ pages: releasePages(release), releaseDate }, before.startDate, after.endDate);
  return days.filter(({ date }) => whole.has(date));
}

/** Totals only of a whole period: a day that is missing is no day without searches. */
function experimentPeriod(
  known: readonly PropertyDay[],
  { startDate, endDate }: Period,
  length: number,
): ExperimentPeriod {
  const days = known.filter(({ date }) => date >= startDate && date <= endDate);
  const isWhole = days.length === length;
  return {
    startDate,
    endDate,
    knownDays: days.length,
    clicks: isWhole ? sumOf(days, ({ clicks }) => clicks) : null,
    impressions: isWhole ? sumOf(days, ({ impressions }) => impressions) : null,
  };
}
