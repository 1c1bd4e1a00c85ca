import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { type AlertRow, openAlerts } from '#engine/storage/workspace/alerts.ts';
import type { TwoPeriods } from '#shared/history/periods.ts';
import type { Drop } from '../alerts/detectors/find-drops.ts';
import type { SearchProperty } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { clicksOf } from './search/search-season.ts';
import { isByChance, ROOTS_OF_ONE, yearBefore } from './usual-change.ts';

export const FELL_BEFORE =
  'The clicks fell before these periods and are still low: Site history, with dates from before the fall, shows which pages and searches lost them.';

/** So many times as many clicks a year before are more than a season that was better. */
const CLEARLY_MORE = 1.7;

/** Whether a site has lost its clicks for so long that both periods are low, and nothing is seen between them. */
export function fellBefore(
  { gsc, workspace }: Pick<TaskStores, 'gsc' | 'workspace'>,
  property: SearchProperty,
  periods: TwoPeriods,
): boolean {
  const alert = openAlerts(workspace, property.siteUid).find(({ kind }) => kind === 'traffic_drop');
  const isOlder = alert && alert.opened_at.slice(0, 10) <= periods.current.startDate;
  if (isOlder && isAboutClicks(alert)) return true;
  // Both periods together, or a fall between them would count as well.
  const clicksIn = ({ previous, current }: TwoPeriods) =>
    clicksOf(gsc, property, { startDate: previous.startDate, endDate: current.endDate });
  const [previous, current] = [clicksIn(yearBefore(periods)), clicksIn(periods)];
  return (
    previous !== null &&
    current !== null &&
    previous > CLEARLY_MORE * current &&
    !isByChance({ previous, current }, ROOTS_OF_ONE)
  );
}

function isAboutClicks({ evidence_json }: AlertRow): boolean {
  const { drops = [] } = safeJsonObject(evidence_json) as { drops?: Pick<Drop, 'metric'>[] };
  return drops.some(({ metric }) => metric === 'clicks');
}
