import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { dailyFrom } from '../../jobs/schedules.ts';
import type { Stored } from '../../service-context.ts';
import { sourceResult } from '../source-result.ts';
import { analytics } from './analytics.ts';
import { analyticsProperty } from './analytics-property.ts';

/** By then Google Analytics has counted another day. */
const HOUR = 5;

/** Whether today's round of reading visits is still to be done, or to be finished. */
export function visitsAreDue({ stores }: Stored, site: SiteRow): boolean {
  if (analyticsProperty(site) === null) return false;
  const last = sourceResult({ stores }, site, analytics);
  return !last || last.missing.length > 0 || dailyFrom(HOUR)(new Date(last.at));
}
