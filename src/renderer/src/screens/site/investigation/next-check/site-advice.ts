import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import { complete } from '../report-words.ts';

/** What to check next for the site as a whole */
export function siteAdvice({ autopsy, pages, next, stale, queryCoverage, days }: InvestigationDto): string {
  if (autopsy?.state === 'decline') return autopsy.next;
  if (pages.length === 0) return next;
  if (autopsy) return autopsy.next;
  return stale || !complete(queryCoverage, days)
    ? 'Check the latest Search Console dates and query coverage before drawing conclusions.'
    : 'Compare the site’s searches with the queries for each page. Check release freezes before making changes.';
}
