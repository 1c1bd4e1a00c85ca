/*
 * Turns the kind of a condition into the screen where it is looked into. Two tables name the kinds
 * with a settings tab or a lens of their own, and placeOf tries its cases in a fixed order, so
 * that a kind in neither table still gets a place.
 */
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import type { InboxSettingsTab, InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';

/** What isn't looked into on the site's timeline. */
const LENSES: { readonly [Kind in TriageKind]?: InboxSiteLens } = {
  experiment_checkpoint: 'history',
  site_regression: 'opportunities',
  quick_win: 'opportunities',
  cannibalisation: 'opportunities',
  crawl_issue: 'opportunities',
  link_starvation: 'opportunities',
  index_problem: 'opportunities',
  competitor_change: 'opportunities',
  work_order_review: 'work_orders',
  work_order_question: 'work_orders',
};

/**
 * These kinds open the settings even when they belong to a site, because tabs are looked up before
 * the site is considered.
 */
const TABS: { readonly [Kind in TriageKind]?: InboxSettingsTab } = {
  pending_receipts: 'data_auth',
  missing_auth: 'data_auth',
  job_failed: 'daemon_mcp',
  google_auth_expired: 'data_auth',
  keyring_unavailable: 'data_auth',
  site_settings: 'profile',
  expiring_fact: 'facts',
  backup_stale: 'data_auth',
  pagespeed_key_missing: 'data_auth',
  spend_estimate: 'data_auth',
  live_hold: 'data_auth',
};

/** Where something of a kind is looked into. */
export function placeOf(kind: TriageKind, siteUid: string | null, focus: string | null): InboxTarget {
  if (kind === 'prospect_expired') return { view: 'prospects', focus };
  const tab = TABS[kind];
  if (tab) return { view: 'settings', tab, siteUid, focus };
  // A lens needs a site, so without one even a kind that has a lens ends here.
  if (siteUid === null) return { view: 'portfolio', focus };
  // On a site, quick_win opens 'opportunities', while page_changed, which is in neither table,
  // opens the timeline.
  return { view: 'site', siteUid, lens: LENSES[kind] ?? 'timeline', focus };
}
