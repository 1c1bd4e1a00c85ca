import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import type { Ask } from '../agent-tool.ts';

/** Without a site, it concerns all of them. */
type Urgent = Pick<TriageItem, 'kind' | 'title' | 'detail'> & { site: string | null };

/**
 * What needs the owner on the sites, the most urgent first, with what concerns all sites, such as a sign-in that ended.
 * Their figures alone don't tell: they come days later.
 */
export async function openEntries(siteUids: readonly string[], ask: Ask): Promise<TriageItem[]> {
  const { items } = await ask('triage.list', undefined);
  return items.filter(({ site_uid }) => site_uid === null || siteUids.includes(site_uid));
}

/** What can't wait, such as a site that is down or closed to Google. */
export function urgentOf(entries: readonly TriageItem[]): Urgent[] {
  return entries
    .filter(({ severity }) => severity === 'high')
    .map(({ site_slug, kind, title, detail }) => ({ site: site_slug, kind, title, detail }));
}
