import { ALERT_KINDS } from './alert-kinds.ts';

/** Every kind of Inbox entry, in the order in which the window lists them. */
export const TRIAGE_KINDS = [
  'verdict_ready',
  'experiment_checkpoint',
  'site_regression',
  'pending_receipts',
  'quick_win',
  'freeze_active',
  'missing_auth',
  'site_unreachable',
  'run_failed',
  'job_failed',
  'google_auth_expired',
  'keyring_unavailable',
  'site_settings',
  'work_order_review',
  'work_order_question',
  'expiring_fact',
  'gsc_coverage',
  'cannibalisation',
  'crawl_issue',
  'link_starvation',
  'index_problem',
  'competitor_change',
  ...ALERT_KINDS,
  'release_proposal',
  'page_changed',
  'backup_stale',
  'prospect_expired',
  'pagespeed_key_missing',
  'spend_estimate',
  'live_hold',
] as const;

export type TriageKind = (typeof TRIAGE_KINDS)[number];
