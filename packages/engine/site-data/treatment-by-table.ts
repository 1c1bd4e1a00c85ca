import type { StoreKey } from '../storage/refusals.ts';

/** What becomes of a table when a site is removed. Each part is a condition on its rows. */
export interface Treatment {
  /** The site's own rows. They are exported, and deleted with it. */
  own?: string;
  /** Rows that tell of it and that no other site needs. They are deleted too. */
  traces?: string;
  /** What rows that stay lose, and which rows those are. */
  blanks?: { set: string; where: string };
}

const OF_THE_SITE: Treatment = { own: 'site_uid = :siteUid' };
/** It never says which site anything is about. */
const NAMES_NO_SITE: Treatment = {};

const ANSWERS_OF_OTHERS = `
  SELECT cache_key FROM dfs_spend_ledger WHERE site_uid <> :siteUid AND cache_key IS NOT NULL
  UNION SELECT cache_key FROM dfs_pending_tasks WHERE site_uid <> :siteUid
  UNION SELECT value FROM json_each(:answersOfOthers)`;
const ANSWERS_OF_THE_SITE = `
  SELECT cache_key FROM dfs_spend_ledger WHERE site_uid = :siteUid AND cache_key IS NOT NULL
  UNION SELECT cache_key FROM dfs_pending_tasks WHERE site_uid = :siteUid
  UNION SELECT cache_key FROM dfs_intent_entries WHERE intent_id IN (
    SELECT intent_id FROM dfs_dispatch_intents WHERE site_uid = :siteUid
  )
  UNION SELECT value FROM json_each(:answersOfSite)`;

/**
 * Every table of the four databases. Each stands before those by which its rows are found to be the site's, and the
 * tables are treated in this order.
 */
export const TREATMENT_BY_TABLE: Readonly<Record<StoreKey, Readonly<Record<string, Treatment>>>> = {
  gsc: {
    gsc_partition_log: {
      own: 'source_id IN (SELECT source_id FROM gsc_sources WHERE site_uid = :siteUid)',
    },
    gsc_query_classifications: OF_THE_SITE,
    gsc_daily_query_page: OF_THE_SITE,
    gsc_daily_page: OF_THE_SITE,
    gsc_daily_query: OF_THE_SITE,
    gsc_daily_site: OF_THE_SITE,
    gsc_sources: OF_THE_SITE,
    gsc_pages: {
      traces: `page_id NOT IN (
        SELECT page_id FROM gsc_daily_page WHERE site_uid <> :siteUid
        UNION SELECT page_id FROM gsc_daily_query_page WHERE site_uid <> :siteUid
      )`,
    },
    gsc_queries: {
      traces: `query_id NOT IN (
        SELECT query_id FROM gsc_daily_query WHERE site_uid <> :siteUid
        UNION SELECT query_id FROM gsc_daily_query_page WHERE site_uid <> :siteUid
        UNION SELECT query_id FROM gsc_query_classifications WHERE site_uid <> :siteUid
      )`,
    },
    schema_version: NAMES_NO_SITE,
  },

  dfs: {
    dfs_cache: {
      traces: `cache_key NOT IN (${ANSWERS_OF_OTHERS}) AND (
        cache_key IN (${ANSWERS_OF_THE_SITE}) OR instr(params_json, :domain) OR instr(response_json, :domain)
      )`,
    },
    dfs_keyword_metrics: {
      traces: `(keyword_norm, location_code, language_code) IN (
        SELECT keyword_norm, location_code, language_code FROM dfs_keyword_sites
        GROUP BY keyword_norm, location_code, language_code
        HAVING min(site_uid) = :siteUid AND max(site_uid) = :siteUid
      )`,
    },
    dfs_keyword_sites: OF_THE_SITE,
    dfs_intent_entries: {
      own: 'intent_id IN (SELECT intent_id FROM dfs_dispatch_intents WHERE site_uid = :siteUid)',
    },
    dfs_dispatch_intents: OF_THE_SITE,
    dfs_pending_tasks: OF_THE_SITE,
    // What was spent stays on the books.
    dfs_spend_ledger: {
      blanks: {
        set: 'site_uid = NULL, cache_key = NULL, task_id = NULL, note = NULL',
        where: 'site_uid = :siteUid',
      },
    },
    schema_version: NAMES_NO_SITE,
  },

  control: {
    work_order_leases: OF_THE_SITE,
    work_order_events: OF_THE_SITE,
    work_order_submissions: OF_THE_SITE,
    site_verification: OF_THE_SITE,
    // The removal's own job is among those that run, and loses the site's name at its end.
    jobs: {
      traces: `state NOT IN ('queued', 'running') AND (
        site_uid = :siteUid OR names_site(concat_ws(' ', site_slug, params_json, cursor_json, result_json, error_message))
      )`,
    },
    service_config: { traces: 'instr(key, :siteUid)' },
    agent_profile: NAMES_NO_SITE,
    backup_verification: NAMES_NO_SITE,
    generation_transition: NAMES_NO_SITE,
    purge_tombstone: NAMES_NO_SITE,
    workspace_authority: NAMES_NO_SITE,
    schema_version: NAMES_NO_SITE,
  },

  workspace: {
    agent_activity_events: {
      own: 'site_uid = :siteUid',
      traces: `site_uid IS NULL AND names_site(concat_ws(' ', summary, payload_json))`,
    },
    operation_receipt: { traces: 'names_site(result_json)' },
    // Without the mark that hides the site until the end.
    workspace_meta: { own: `instr(key, :siteUid) AND key NOT GLOB 'site.purge_pending.*'` },
    work_order_verification: OF_THE_SITE,
    scheduled_url_inspections: OF_THE_SITE,
    work_orders: OF_THE_SITE,
    site_releases: OF_THE_SITE,
    release_proposals: OF_THE_SITE,
    release_git_scans: OF_THE_SITE,
    rank_observations: OF_THE_SITE,
    tracked_targets: OF_THE_SITE,
    site_locations: OF_THE_SITE,
    metric_observations: OF_THE_SITE,
    crawl_findings: OF_THE_SITE,
    page_content_hashes: OF_THE_SITE,
    ga4_organic_items: OF_THE_SITE,
    ga4_organic_days: OF_THE_SITE,
    ga4_daily: OF_THE_SITE,
    collection_runs: OF_THE_SITE,
    verified_facts: OF_THE_SITE,
    local_proof_items: OF_THE_SITE,
    site_decisions: OF_THE_SITE,
    lead_receipts: OF_THE_SITE,
    visibility_observations: OF_THE_SITE,
    directory_profiles: OF_THE_SITE,
    playbook_addenda: OF_THE_SITE,
    report_exports: OF_THE_SITE,
    inbox_decisions: OF_THE_SITE,
    site_checks: OF_THE_SITE,
    site_certificates: OF_THE_SITE,
    site_fetches: OF_THE_SITE,
    alert_deliveries: OF_THE_SITE,
    alert_events: OF_THE_SITE,
    alert_detector_runs: OF_THE_SITE,
    alerts: OF_THE_SITE,
    timeline_annotations: OF_THE_SITE,
    site_holiday_regions: OF_THE_SITE,
    site_service_terms: OF_THE_SITE,
    sites: {
      own: 'site_uid = :siteUid',
      blanks: { set: 'linked_aso_slug = NULL', where: 'linked_aso_slug = :slug AND site_uid <> :siteUid' },
    },
    network_probes: NAMES_NO_SITE,
    owner_holidays: NAMES_NO_SITE,
    publish_targets: NAMES_NO_SITE,
    schema_version: NAMES_NO_SITE,
  },
};
