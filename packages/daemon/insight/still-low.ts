import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { getPagesDays } from '#engine/storage/warehouse/property-days.ts';
import { type AlertRow, openAlerts } from '#engine/storage/workspace/alerts.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { type Period, periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import { sumOf } from '#shared/sum.ts';
import type { Drop } from '../alerts/detectors/find-drops.ts';
import { propertyOrigins } from '../sites/own-pages.ts';
import type { SearchProperty } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { movedStep } from './moved-step.ts';
import { clicksOf } from './search/search-season.ts';
import { isByChance, yearBefore } from './usual-change.ts';

/** What a site is told while its clicks are low, or its impressions alone. */
export interface StillLow {
  headline: string;
  next: string;
}

export const STILL_LOW = {
  clicks: {
    headline: 'Google clicks are still low',
    next: 'The clicks fell and are still low: Site history, with dates from before the fall, shows which pages and searches lost them.',
  },
  impressions: {
    headline: 'Google shows the site less often than usual',
    next: 'Check that Google can reach and list the pages: it shows them less often than usual.',
  },
} satisfies Record<string, StillLow>;

/** So many times as many clicks a year before are more than a season that was better. */
const CLEARLY_MORE = 1.7;
/** Shorter periods differ as much from those of the year before by chance alone. */
const LEAST_DAYS = 28;

/** What to say of a site that has lost what isn't back, though two periods may not show it. Null where nothing is lost. */
export function stillLow(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: TwoPeriods,
): StillLow | null {
  const alert = openAlerts(stores.workspace, site.site_uid).find(({ kind }) => kind === 'traffic_drop');
  const areClicksLow = (alert && isAboutClicks(alert)) || fellLongAgo(stores, site, property, periods);
  if (!areClicksLow && !alert) return null;
  const low = areClicksLow ? STILL_LOW.clicks : STILL_LOW.impressions;
  const moved = movedStep(stores, site);
  return moved === null ? low : { ...low, next: moved };
}

/** Whether it lost its clicks so long ago that both periods are low. */
function fellLongAgo(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  periods: TwoPeriods,
): boolean {
  const least = periodsEnding(periods.current.endDate, LEAST_DAYS);
  const compared = least.current.startDate < periods.current.startDate ? least : periods;
  const [before, now] = [bothOf(yearBefore(compared)), bothOf(compared)];
  const [previous, current] = [clicksOf(gsc, property, before), clicksOf(gsc, property, now)];
  if (previous === null || current === null) return false;
  const isLowerThan = (clicks: number) =>
    clicks > CLEARLY_MORE * current && !isByChance({ previous: clicks, current });
  // Its neighbours in the property may have lost all that was theirs.
  return (
    isLowerThan(previous) &&
    isLowerThan(previous - clicksOfOthers({ gsc, workspace }, site, property, before))
  );
}

/** Together, or a fall between the two would count as well. */
function bothOf({ previous, current }: TwoPeriods): Period {
  return { startDate: previous.startDate, endDate: current.endDate };
}

function clicksOfOthers(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty,
  { startDate, endDate }: Period,
): number {
  const { others } = propertyOrigins(stores, site);
  return sumOf(getPagesDays(stores.gsc, property, others, startDate, endDate), ({ clicks }) => clicks);
}

function isAboutClicks({ evidence_json }: AlertRow): boolean {
  const { drops = [] } = safeJsonObject(evidence_json) as { drops?: Pick<Drop, 'metric'>[] };
  return drops.some(({ metric }) => metric === 'clicks');
}
