import type { SiteRecord } from '#bridge/records/site-record.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { inWords } from '../../../bridge/in-words.ts';

interface ReadDays {
  /** The latest final Search Console day collected */
  finalDataDate: string | null;
  error?: { message: string } | undefined;
}

/** Why the chart has nothing to draw. Null while the site isn't known. */
export function chartEmptyReason(
  { finalDataDate, error }: ReadDays,
  site: Pick<SiteRecord, 'gsc_property'> | undefined,
): string | null {
  if (error) return `Could not load the chart: ${inWords(error)}`;
  if (!site) return null;
  if (!site.gsc_property)
    return 'Search Console is not connected for this site. Link a property in Site Settings to start collecting.';
  if (finalDataDate === null)
    return 'Nothing has been collected from Search Console for this site yet. Run a Free Snapshot (US$0) or the 16-month backfill.';
  return `Search Console has no data for these days. The latest final day collected is ${formatDay(finalDataDate)}.`;
}
