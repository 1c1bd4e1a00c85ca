import type { StoreKey } from '../storage/refusals.ts';

/** What becomes of a table when a site is removed. Each part is a condition on its rows. */
export interface Treatment {
  /** What the site's rows tell, for whoever opens an export. Tables without it are not exported. */
  holds?: string;
  /** The site's own rows. */
  own?: string;
  /** Rows that tell of it and that no other site needs. They are deleted too. */
  traces?: string;
  /** What rows that stay lose, and which rows those are. */
  blanks?: { set: string; where: string };
}

/** It never says which site anything is about. */
const NAMES_NO_SITE: Treatment = {};

const ANSWERS_OF_OTHERS = `
  SELECT cache_key FROM dfs_spend_ledger WHERE site_uid <> :siteUid AND cache_key IS NOT NULL
  UNION SELECT cache_key FROM dfs_pending_tasks WHERE site_uid <> :siteUid
  UNION SELECT cache_key FROM dfs_intent_entries WHERE intent_id IN (
    SELECT intent_id FROM dfs_dispatch_intents WHERE site_uid <> :siteUid
  )
  UNION SELECT value FROM json_each(:answersOfOthers)`;
const ANSWERS_OF_THE_SITE = `
  SELECT cache_key FROM dfs_spend_ledger WHERE site_uid = :siteUid AND cache_key IS NOT NULL
  UNION SELECT cache_key FROM dfs_pending_tasks WHERE site_uid = :siteUid
  UNION SELECT cache_key FROM dfs_intent_entries WHERE intent_id IN (
    SELECT intent_id FROM dfs_dispatch_intents WHERE site_uid = :siteUid
  )
  UNION SELECT value FROM json_each(:answersOfSite)`;
/** Which site a publish target is for stands beside the targets. */
const IS_OF_TARGET = `(key GLOB 'publish_target.*' AND instr(value, :siteUid))`;

/**
 * Every table of the four databases. Each stands before those by which its rows are found to be the site's, and the
 * tables are treated in this order.
 */
export const TREATMENT_BY_TABLE: Readonly<Record<StoreKey, Readonly<Record<string, Treatment>>>> = {
  gsc: {
    gsc_partition_log: {
      holds: 'Which days of Search Console figures were fetched, and how many rows each had',
      own: 'source_id IN (SELECT source_id FROM gsc_sources WHERE site_uid = :siteUid)',
    },
    gsc_query_classifications: ofTheSite('How each search was sorted: brand, local and so on'),
    gsc_daily_query_page: ofTheSite(
      'Clicks, impressions and position of each search on each page, day by day',
    ),
    gsc_daily_page: ofTheSite('Clicks, impressions and position of each page, day by day'),
    gsc_daily_query: ofTheSite('Clicks, impressions and position of each search, day by day'),
    gsc_daily_site: ofTheSite('Clicks, impressions and position of the whole site, day by day'),
    gsc_sources: ofTheSite('The Search Console properties that the figures are from'),
    gsc_pages: { traces: ofNoOtherSite('gsc_pages', 'page_id', ['gsc_daily_page', 'gsc_daily_query_page']) },
    gsc_queries: {
      traces: ofNoOtherSite('gsc_queries', 'query_id', [
        'gsc_query_classifications',
        'gsc_daily_query',
        'gsc_daily_query_page',
      ]),
    },
    schema_version: NAMES_NO_SITE,
  },

  dfs: {
    dfs_cache: {
      traces: `cache_key NOT IN (${ANSWERS_OF_OTHERS}) AND (
        cache_key IN (${ANSWERS_OF_THE_SITE})
          OR :domain <> '' AND (instr(params_json, :domain) OR instr(response_json, :domain))
      )`,
    },
    dfs_keyword_metrics: {
      traces: `(keyword_norm, location_code, language_code) IN (
        SELECT keyword_norm, location_code, language_code FROM dfs_keyword_sites
        GROUP BY keyword_norm, location_code, language_code
        HAVING min(site_uid) = :siteUid AND max(site_uid) = :siteUid
      )`,
    },
    dfs_keyword_sites: ofTheSite('The keywords whose search volume was looked up'),
    dfs_intent_entries: {
      holds: 'What came back for each part of a paid request',
      own: 'intent_id IN (SELECT intent_id FROM dfs_dispatch_intents WHERE site_uid = :siteUid)',
    },
    dfs_dispatch_intents: ofTheSite('Paid requests, as they were sent'),
    dfs_pending_tasks: ofTheSite('Paid requests whose results were ordered'),
    // What was spent stays on the books.
    dfs_spend_ledger: {
      holds: 'What was spent on paid checks, in millionths of a US dollar',
      blanks: {
        set: 'site_uid = NULL, cache_key = NULL, task_id = NULL, note = NULL',
        where: 'site_uid = :siteUid',
      },
    },
    schema_version: NAMES_NO_SITE,
  },

  control: {
    work_order_leases: ofTheSite('Which agent holds which Work Order'),
    work_order_events: ofTheSite('Questions, answers and other events of the Work Orders'),
    work_order_submissions: ofTheSite('What agents submitted for the Work Orders'),
    site_verification: ofTheSite('How builds of the site are checked'),
    // The removal's own job is among those that run, and loses the site's name at its end. Those of another site stay:
    // they may name this one, or have a word in them that is its name.
    jobs: {
      traces: `state NOT IN ('queued', 'running') AND (
        site_uid = :siteUid OR site_uid IS NULL
          AND names_site(concat_ws(' ', site_slug, params_json, cursor_json, result_json, error_message))
      )`,
    },
    service_config: {
      traces: `instr(key, :siteUid) OR (key GLOB 'paid.preview.*' AND instr(value, :siteUid))`,
    },
    agent_profile: NAMES_NO_SITE,
    backup_verification: NAMES_NO_SITE,
    generation_transition: NAMES_NO_SITE,
    purge_tombstone: NAMES_NO_SITE,
    workspace_authority: NAMES_NO_SITE,
    schema_version: NAMES_NO_SITE,
  },

  workspace: {
    agent_activity_events: {
      holds: 'What agents and the owner did',
      own: 'site_uid = :siteUid',
      traces: `site_uid IS NULL AND names_site(concat_ws(' ', summary, payload_json))`,
    },
    // Without its receipt, a repeated write for another site would be done twice, and perhaps charged twice.
    operation_receipt: {
      traces:
        'names_site(result_json) AND (instr(result_json, :siteUid) OR NOT tells_of_other_site(result_json))',
    },
    publish_targets: {
      holds: 'Where reports of the site are published',
      own: `id IN (SELECT substr(key, length('publish_target.') + 1) FROM workspace_meta WHERE ${IS_OF_TARGET})`,
    },
    // Without the mark that hides the site until the end.
    workspace_meta: {
      holds: 'Further settings of the site',
      own: `(instr(key, :siteUid) AND key NOT GLOB 'site.purge_pending.*') OR ${IS_OF_TARGET}`,
    },
    work_order_verification: ofTheSite('What showed whether finished Work Orders helped'),
    scheduled_url_inspections: ofTheSite('Page inspections at Google, planned and done'),
    work_orders: ofTheSite('Work Orders, with their briefs and checks'),
    site_releases: ofTheSite('Releases, with their verdicts'),
    release_proposals: ofTheSite('Releases that the code history suggests'),
    release_git_scans: ofTheSite('When the code history was last read'),
    rank_observations: ofTheSite('Positions in Google and on its map, check by check'),
    tracked_targets: ofTheSite('The searches whose positions are checked, and where'),
    site_locations: ofTheSite('The places of the business'),
    metric_observations: ofTheSite('Measured figures, such as page speed'),
    crawl_findings: ofTheSite('Problems that were found on the pages'),
    page_content_hashes: ofTheSite('Titles, headings and recent links of the pages at each visit'),
    ga4_organic_items: ofTheSite('Organic visits by page, country and so on, day by day'),
    ga4_organic_days: ofTheSite('The days of which organic visits are known'),
    ga4_daily: ofTheSite('Google Analytics visits, day by day'),
    collection_runs: ofTheSite('When which data was collected, and what that cost'),
    verified_facts: ofTheSite('Verified facts about the business, with their sources'),
    local_proof_items: ofTheSite('Completed jobs, as proof of local work'),
    site_decisions: ofTheSite('The decision log'),
    lead_receipts: ofTheSite('Enquiries'),
    visibility_observations: ofTheSite('Answers of AI assistants, and whether they name the site'),
    directory_profiles: ofTheSite('Listings in business directories'),
    playbook_addenda: ofTheSite('What was added to the playbooks for this site'),
    report_exports: ofTheSite('Reports that were made'),
    inbox_decisions: ofTheSite('Inbox entries that were dismissed or put off'),
    site_checks: ofTheSite('Whether the site answered, check by check'),
    site_certificates: ofTheSite('Security certificates that the site showed'),
    site_fetches: ofTheSite('The robots file and sitemaps, as they were fetched'),
    alert_deliveries: ofTheSite('Which alerts were sent, and how'),
    alert_events: ofTheSite('When alerts began, changed and ended'),
    alert_detector_runs: ofTheSite('When each kind of alert was last looked for'),
    alerts: ofTheSite('Alerts'),
    timeline_annotations: ofTheSite('Notes on the timeline'),
    site_holiday_regions: ofTheSite('The region whose public holidays count'),
    site_service_terms: ofTheSite('What the business offers, in the words of searches'),
    sites: {
      holds: 'The site itself, with its settings',
      own: 'site_uid = :siteUid',
      blanks: { set: 'linked_aso_slug = NULL', where: 'linked_aso_slug = :slug AND site_uid <> :siteUid' },
    },
    network_probes: NAMES_NO_SITE,
    owner_holidays: NAMES_NO_SITE,
    schema_version: NAMES_NO_SITE,
  },
};

function ofTheSite(holds: string): Treatment {
  return { holds, own: 'site_uid = :siteUid' };
}

/**
 * The texts that no other site's rows refer to. The shortest of the tables comes first: it leaves few texts to be looked
 * for in the millions of rows of the others.
 */
function ofNoOtherSite(texts: string, id: string, [shortest, ...longer]: readonly string[]): string {
  const left = `SELECT ${id} FROM ${texts} WHERE ${id} NOT IN (
    SELECT ${id} FROM ${shortest} WHERE site_uid <> :siteUid
  )`;
  const notIn = longer.map(
    (table) => `${id} NOT IN (SELECT ${id} FROM ${table} WHERE site_uid <> :siteUid AND ${id} IN (${left}))`,
  );
  return [`${id} IN (${left})`, ...notIn].join(' AND ');
}
