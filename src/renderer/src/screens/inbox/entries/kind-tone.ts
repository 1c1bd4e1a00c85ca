/*
 * Chooses the badge tone of an entry, mostly from a fixed table by kind. Two cases are settled
 * before the table is read, because there the kind alone would give the wrong impression.
 */
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

/**
 * The Record type demands a tone for each TriageKind, so a kind added there fails type checking
 * until it is listed here.
 */
const TONES: Readonly<Record<TriageKind, StatusTone>> = {
  verdict_ready: 'pass',
  experiment_checkpoint: 'data',
  site_regression: 'fail',
  pending_receipts: 'warn',
  quick_win: 'warn',
  freeze_active: 'warn',
  missing_auth: 'warn',
  site_unreachable: 'fail',
  run_failed: 'fail',
  job_failed: 'fail',
  google_auth_expired: 'fail',
  keyring_unavailable: 'fail',
  site_settings: 'fail',
  work_order_review: 'warn',
  work_order_question: 'warn',
  expiring_fact: 'warn',
  gsc_coverage: 'warn',
  cannibalisation: 'warn',
  crawl_issue: 'fail',
  link_starvation: 'warn',
  index_problem: 'fail',
  competitor_change: 'warn',
  site_down: 'fail',
  traffic_drop: 'warn',
  robots_unreachable: 'warn',
  robots_disallow_all: 'fail',
  robots_blocks_pages: 'warn',
  robots_removed: 'warn',
  sitemap_missing: 'warn',
  sitemap_unreachable: 'warn',
  sitemap_invalid: 'warn',
  sitemap_collapsed: 'warn',
  dead_url: 'warn',
  certificate_expiring: 'warn',
  certificate_expired: 'fail',
  release_proposal: 'data',
  page_changed: 'data',
  backup_stale: 'warn',
  prospect_expired: 'data',
  pagespeed_key_missing: 'warn',
  spend_estimate: 'warn',
  live_hold: 'data',
};

/** How bad the news is. What goes on by itself is none. */
export function kindTone({
  kind,
  paused,
  title,
  detail,
}: Pick<InboxEntry, 'kind' | 'paused' | 'title' | 'detail'>): StatusTone {
  // Tested first, so a paused entry is neutral whatever its kind: a paused site_down gives "data",
  // not "fail".
  if (paused) return 'data';
  // A verdict is good news by the table, unless its title or detail says "inconclusive" in any
  // case of letters. This rests on the wording of the text.
  if (kind === 'verdict_ready' && /inconclusive/i.test(`${title} ${detail}`)) return 'data';
  return TONES[kind];
}
