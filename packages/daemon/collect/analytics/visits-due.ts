import { latestGa4Date, listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { dailyFrom } from '../../jobs/schedules.ts';
import type { ServiceContext } from '../../service-context.ts';
import { analyticsProperty } from './analytics-property.ts';

/** By then Google Analytics has yesterday's visits. */
const HOUR = 5;

/** Whether today's round of reading visits is still to be done. */
export function visitsAreDue({ stores: { workspace } }: ServiceContext, site: SiteRow): boolean {
  const property = analyticsProperty(site);
  if (property === null) return false;
  const latest = latestGa4Date(workspace, site.site_uid, property);
  if (latest === null) return true;
  const [day] = listGa4Daily(workspace, site.site_uid, { propertyId: property, startDate: latest });
  return dailyFrom(HOUR)(new Date(day!.collected_at));
}
