/*
 * Holds the titles of a site's lenses and decides which of them a site gets, going by two flags of
 * its portfolio row.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { INBOX_SITE_LENSES, type InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';

export const SITE_LENS_TITLES: Readonly<Record<InboxSiteLens, string>> = {
  timeline: 'Timeline & Verdicts',
  history: 'Site history',
  opportunities: 'Opportunities & Findings',
  investigation: 'Investigate',
  work_orders: 'Work Orders',
  reports: 'Reports',
  ai: 'AI Visibility',
  local: 'Local & Maps',
};

/** The lenses that a site shows, in the order of their tabs. */
export function siteLenses(site: Pick<PortfolioRow, 'has_gbp' | 'has_local_grid'>): InboxSiteLens[] {
  // Filtering keeps the shared order. Either flag is enough to keep "local"; with both unset the
  // other lenses remain.
  return INBOX_SITE_LENSES.filter((lens) => lens !== 'local' || site.has_gbp || site.has_local_grid);
}
