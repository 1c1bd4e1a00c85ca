import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import type { Ask } from '../agent-tool.ts';

export interface SiteInbox {
  /** What can't wait, as a site that is down or closed to Google. */
  urgent: (Pick<TriageItem, 'kind' | 'title' | 'detail'> & { site: string | null })[];
  /** How many entries are open, the urgent ones among them. */
  open: number;
}

/** What needs the owner on a site. Its figures alone don't tell: they come days later, or not at all. */
export async function siteInbox(siteUid: string, ask: Ask): Promise<SiteInbox> {
  const { items, counts } = await ask('triage.list', { siteUid });
  return {
    urgent: items
      .filter(({ severity }) => severity === 'high')
      .map(({ site_slug, kind, title, detail }) => ({ site: site_slug, kind, title, detail })),
    open: counts.total,
  };
}
