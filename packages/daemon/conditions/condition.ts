import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { InboxTarget, TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { placeOf } from './place-of.ts';

/** Something that needs the owner, whatever the owner has decided about it. */
export interface Condition extends TriageItem {
  /** The record by which an owner's decision finds it again, however often it is read. */
  id: string;
  /** Where it is looked into. */
  target: InboxTarget;
  /** Other entries say what is wrong and where to put it right, so that it needs none of its own. */
  isToldElsewhere?: boolean;
  /** How many clicks a month it could bring. */
  clicksToGain?: number;
}

type Found = Pick<TriageItem, 'id' | 'kind' | 'severity' | 'title' | 'detail'> &
  Partial<Omit<Condition, 'site_uid' | 'site_slug' | 'site_name' | 'action_label'>>;

/** What was found on a site, or in the whole workspace. */
export function condition(site: Pick<SiteRow, 'site_uid' | 'slug' | 'name'> | null, found: Found): Condition {
  const focus = found.focus ?? null;
  const siteUid = site?.site_uid ?? null;
  return {
    site_uid: siteUid,
    site_slug: site?.slug ?? null,
    site_name: site?.name ?? null,
    due_date: null,
    occurrence: null,
    focus,
    action_label: INBOX_KINDS[found.kind].actionLabel,
    target: placeOf(found.kind, siteUid, focus),
    ...found,
  };
}
