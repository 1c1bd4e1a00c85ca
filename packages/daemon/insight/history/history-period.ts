import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getShownDays, type PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { ga4EngagedOrganic } from '#engine/storage/workspace/ga4-organic.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';
import type { HistoryDay, HistoryPeriod } from '#shared/history/site-history.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sum } from '#shared/sum.ts';
import type { Known } from '#shared/timeline/known-values.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { historySignals } from './history-signals.ts';

type Readings = Omit<HistoryDay, 'date'>;
type SearchReadings = Pick<Readings, 'clicks' | 'impressions' | 'ctrPercent' | 'position'>;
type VisitReadings = Omit<Readings, keyof SearchReadings>;

const NO_SEARCHES: SearchReadings = { clicks: null, impressions: null, ctrPercent: null, position: null };
const NO_VISITS: VisitReadings = { sessions: null, engagedSessions: null, aiSessions: null };

/** Everything that is known of a site in some days. Its totals are those of the days that have readings. */
export function historyPeriod(
  { gsc, workspace }: TaskStores,
  site: SiteRow,
  property: SearchProperty | null,
  period: Period,
): HistoryPeriod {
  const searches = property ? searchDays(gsc, property, period) : new Map<string, PropertyDay>();
  const visits = visitDays(workspace, site, period);
  const daily = datesBetween(period.startDate, period.endDate).map((date): HistoryDay => {
    const day = searches.get(date);
    return { date, ...(day ? searchReadings([day]) : NO_SEARCHES), ...(visits.get(date) ?? NO_VISITS) };
  });
  const [organic, engaged, fromAi] = (['sessions', 'engagedSessions', 'aiSessions'] as const).map((key) =>
    total(daily.map((day) => day[key])),
  ) as [Total, Total, Total];
  return {
    ...period,
    searchDays: searches.size,
    organicDays: organic.days,
    engagedDays: engaged.days,
    aiDays: fromAi.days,
    ...(searches.size > 0 ? searchReadings([...searches.values()]) : NO_SEARCHES),
    sessions: organic.sum,
    engagedSessions: engaged.sum,
    aiSessions: fromAi.sum,
    daily,
    signals: historySignals(workspace, site, period),
  };
}

function searchDays(gsc: GscStore, property: SearchProperty, { startDate, endDate }: Period) {
  return new Map(getShownDays(gsc, property, startDate, endDate).map((day) => [day.date, day]));
}

function searchReadings(days: readonly PropertyDay[]): SearchReadings {
  const { clicks, impressions, position } = searchTotals(days);
  return { clicks, impressions, ctrPercent: impressions > 0 ? (100 * clicks) / impressions : null, position };
}

function visitDays(
  workspace: WorkspaceStore,
  site: SiteRow,
  { startDate, endDate }: Period,
): Map<string, VisitReadings> {
  const propertyId = analyticsProperty(site);
  if (propertyId === null) return new Map();
  const days = listGa4Daily(workspace, site.site_uid, { propertyId, startDate, endDate });
  const engaged = ga4EngagedOrganic(workspace, site.site_uid, propertyId, startDate, endDate);
  return new Map(
    days.map((day) => [
      day.date,
      {
        sessions: day.organic_sessions,
        engagedSessions: engaged.get(day.date) ?? null,
        aiSessions: day.ai_assistant_sessions,
      },
    ]),
  );
}

interface Total {
  days: number;
  sum: Known;
}

function total(values: readonly Known[]): Total {
  const known = values.filter((value) => value !== null);
  return { days: known.length, sum: known.length > 0 ? sum(known) : null };
}
