import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';
import { ownEntry } from '../own-entry.ts';
import { inboxFocus } from './inbox-focus.ts';
import type { InboxSettingsTab, InboxSiteLens } from './inbox-vocabulary.ts';

/** Where a site's jobs are looked at, unless that is its timeline. */
const LENSES: Readonly<Record<string, InboxSiteLens>> = {
  geo_grid: 'local',
  visibility_batch: 'ai',
  work_order_submit: 'work_orders',
  report_export: 'reports',
};

/** The place where a background job's work is looked at. */
export function jobHomeTarget(
  jobKind: string,
  siteUid: string | null,
  focus: string | null = null,
): InboxTarget {
  if (jobKind === 'prospect_audit') return { view: 'prospects', focus };
  if (jobKind.startsWith('backup_')) return settings('data_auth', inboxFocus.backup);
  if (jobKind === 'webhook_delivery') return settings('daemon_mcp', inboxFocus.alertSettings);
  if (siteUid) return { view: 'site', siteUid, lens: ownEntry(LENSES, jobKind) ?? 'timeline', focus };
  return jobKind === 'run_due' ? settings('daemon_mcp', focus) : { view: 'portfolio', focus };
}

function settings(tab: InboxSettingsTab, focus: string | null): InboxTarget {
  return { view: 'settings', tab, siteUid: null, focus };
}
