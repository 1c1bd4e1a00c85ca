/*
 * Groups inbox entries by site, counts each group by severity and sorts the groups.
 */
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { LOCALE } from '#shared/plain-date.ts';
import type { PriorityCounts } from './priorities.ts';

export interface SiteInInbox extends PriorityCounts {
  /** Empty for what concerns the whole workspace. */
  uid: string;
  name: string;
}

/** How the entries are spread over the sites, the busiest site first. */
export function sitesInInbox(
  entries: readonly Pick<InboxEntry, 'site_uid' | 'site_name' | 'severity'>[],
): SiteInInbox[] {
  // Entries without a site share the empty key, so they form one group that is ranked among the
  // sites like the others.
  const groups = Map.groupBy(entries, ({ site_uid }) => site_uid ?? '');
  const sites = [...groups].map(([uid, own]) => {
    const count = (severity: InboxEntry['severity']) =>
      own.filter((entry) => entry.severity === severity).length;
    return {
      uid,
      name: own[0]?.site_name ?? 'Workspace',
      high: count('high'),
      medium: count('medium'),
      info: count('info'),
      total: own.length,
    };
  });
  // A later comparison counts only when those before it give 0. Medium and info counts don't
  // affect the order.
  return sites.sort((a, b) => b.total - a.total || b.high - a.high || a.name.localeCompare(b.name, LOCALE));
}
