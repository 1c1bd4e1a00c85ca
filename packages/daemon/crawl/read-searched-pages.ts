import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { requireSite } from '../sites/require-site.ts';
import { askSearchAnalytics } from '../sources/google/search-analytics.ts';
import { type SearchedPages, YEAR_DAYS } from './searched-pages.ts';

/**
 * The pages of a site to which searches lead people, or did within a year. Of a new site only the latest weeks are stored,
 * and what is wrong with it may be older, so Google is asked for the year. It adds all days up in one answer.
 */
export async function readSearchedPages(
  siteUid: string,
  { service, signal }: Pick<JobHelpers, 'service' | 'signal'>,
): Promise<SearchedPages> {
  const property = requireSite(service.stores.workspace, { siteUid }).gsc_property?.trim();
  const endDate = pacificDateOf(new Date());
  const year = { startDate: addDays(endDate, -YEAR_DAYS), endDate };
  const ofYear = property
    ? await askSearchAnalytics(service, { property, ...year, dimensions: ['page'] }, signal).catch(() => null)
    : null;
  signal.throwIfAborted();
  return service.storeWork.read('searchedPages', { siteUid, ofYear });
}
