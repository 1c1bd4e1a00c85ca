import type { InvalidationDomain } from '#shared/daemon-event.ts';

/**
 * What a write to each table tells the screens: the fewest domains with which every screen that shows the table reads
 * again. A table with an empty list is shown nowhere, or its screens read again when the job that writes to it ends. What
 * else a setting changes, whoever saves it tells.
 */
export const DOMAINS_BY_TABLE: Readonly<Record<string, readonly InvalidationDomain[]>> = {
  // The workspace
  sites: ['sites', 'triage'],
  site_locations: ['sites', 'ranks'],
  site_service_terms: ['sites'],
  tracked_targets: ['ranks'],
  rank_observations: ['ranks'],
  collection_runs: ['runs'],
  metric_observations: ['timeline'],
  ga4_daily: ['timeline'],
  ga4_organic_days: ['timeline'],
  ga4_organic_items: ['timeline'],
  site_releases: ['timeline'],
  page_content_hashes: ['timeline'],
  timeline_annotations: ['timeline'],
  site_holiday_regions: ['timeline'],
  owner_holidays: ['timeline'],
  release_proposals: ['triage'],
  release_git_scans: ['triage'],
  verified_facts: ['sites', 'triage'],
  local_proof_items: ['sites'],
  site_decisions: ['sites'],
  lead_receipts: ['sites'],
  work_orders: ['work_orders', 'triage'],
  work_order_verification: ['timeline'],
  scheduled_url_inspections: ['work_orders'],
  agent_activity_events: ['activity'],
  inbox_decisions: ['triage'],
  crawl_findings: ['triage'],
  site_checks: ['triage'],
  site_fetches: ['triage'],
  site_certificates: ['triage'],
  network_probes: ['triage'],
  alerts: ['triage'],
  alert_events: ['triage'],
  alert_deliveries: ['triage'],
  alert_detector_runs: ['triage'],
  visibility_observations: ['visibility', 'timeline'],
  directory_profiles: ['runs'],
  playbook_addenda: ['policy'],
  report_exports: ['sites'],
  publish_targets: ['sites'],
  operation_receipt: [],
  workspace_meta: ['sites'],

  // The control database
  service_config: ['policy', 'spend'],
  agent_profile: ['policy'],
  jobs: ['runs'],
  work_order_leases: ['work_orders'],
  work_order_events: ['work_orders', 'triage'],
  work_order_submissions: ['work_orders'],
  site_verification: ['policy'],
  backup_verification: ['triage'],
  generation_transition: [],
  purge_tombstone: [],
  workspace_authority: [],

  // Paid checks
  dfs_spend_ledger: ['spend'],
  dfs_pending_tasks: ['spend'],
  dfs_dispatch_intents: [],
  dfs_intent_entries: ['spend'],
  dfs_cache: [],
  dfs_keyword_metrics: [],
  dfs_keyword_sites: [],

  // Search Console
  gsc_sources: ['timeline'],
  gsc_partition_log: ['timeline'],
  gsc_query_classifications: ['timeline'],
  gsc_daily_site: ['timeline'],
  gsc_daily_page: ['timeline'],
  gsc_daily_query: ['timeline'],
  gsc_daily_query_page: ['timeline'],
  gsc_pages: [],
  gsc_queries: [],

  schema_version: [],
};

/** Tables whose rows belong to the whole workspace, also when written during work on one site. */
export const WORKSPACE_WIDE: ReadonlySet<string> = new Set([
  'service_config',
  'agent_profile',
  'backup_verification',
  'network_probes',
]);
