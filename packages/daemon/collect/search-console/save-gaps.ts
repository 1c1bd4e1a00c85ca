import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { plainDate } from '#shared/plain-date.ts';
import { formatInt } from '#shared/plain-number.ts';
import type { Stored } from '../../service-context.ts';
import { MOST_ROWS } from '../../sources/google/search-rows.ts';
import type { SearchTarget } from './search-target.ts';

/** The reason of what is missing, where the Inbox lists the days. */
export const UNREAD_DAYS = 'gsc_coverage:missing_days';

type Words = Pick<FindingInput, 'title' | 'detail'>;

/** Tells the Inbox of the days that could not be read, and of those that Google cut short, until there are none. */
export function saveGaps(
  { stores }: Stored,
  { site_uid: siteUid, url: pageUrl }: SiteRow,
  target: SearchTarget,
  unread: Words | null,
): void {
  const { gsc, workspace } = stores;
  const firstCut = getCoverage(gsc, target.sourceId, target.filterScope).truncatedDates[0];
  const gaps = { missing_days: unread, cut_short: firstCut ? cutShort(firstCut) : null };
  const findings = Object.entries(gaps).flatMap(([kind, words]) =>
    words
      ? { ...words, pageUrl, severity: 'medium' as const, evidence: { kind, sourceId: target.sourceId } }
      : [],
  );
  replaceFindingsForKind(workspace, siteUid, 'gsc_coverage', findings);
}

function cutShort(since: string): Words {
  return {
    title: 'Some days have more searches than Google lists',
    detail: `It lists ${formatInt(MOST_ROWS)} a day, which was too few for the first time on ${plainDate(since)}. The site's totals are complete, but those of single searches and pages may be too low.`,
  };
}
