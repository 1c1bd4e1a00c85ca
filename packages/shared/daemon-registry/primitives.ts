import { z } from 'zod';

/**
 * The closed vocabularies and number shapes that the methods' inputs and answers are made of. Many are lists in the
 * databases too, which refuse a new word until a step in `packages/engine/storage/schema/` adds it there.
 */

export const clientGroupSchema = z.enum(['own_agency', 'local_client', 'own_app', 'prospect', 'custom']);
export const nonProspectClientGroupSchema = clientGroupSchema.exclude(['prospect']);
export const cadenceModeSchema = z.enum(['sprint_and_hold', 'continuous', 'prospect_only']);
/** How a site's changes ship. */
export const publishPolicySchema = z.enum(['pull-request', 'git-push', 'local', 'brief-only']);
export const releaseVerdictSchema = z.enum(['worked', 'inconclusive', 'regressed', 'waiting_gsc_lag']);
/** How a release came to be logged. */
export const releaseDetectionSourceSchema = z.enum(['manual', 'git_sync', 'pr_merge', 'content_diff']);
export const workOrderKindSchema = z.enum([
  'page_refresh',
  'local_suburb',
  'local_service',
  'consolidation_redirect',
  'technical_repair',
  'app_landing',
  'new_content',
]);
export const workOrderStatusSchema = z.enum([
  'draft',
  'ready',
  'claimed',
  'submitted',
  'verifying',
  'pr_open',
  'merged',
  'verified_live',
  'needs_input',
  'held_freeze',
  'abandoned',
  'cancelled',
]);
export const prospectAuditModeSchema = z.enum(['live', 'queued']);
export const publishTargetKindSchema = z.enum(['cloudflare_pages', 'cloudflare_r2', 's3_compatible', 'sftp']);
/** The coding agents a connection snippet can be printed for. */
export const mcpClientKindSchema = z.enum([
  't3-code',
  'claude-code',
  'codex',
  'cursor',
  'antigravity',
  'windsurf',
]);
export const themeModeSchema = z.enum(['dark', 'light', 'system']);

/** Every engine whose answers are stored. */
export const visibilityEngineSchema = z.enum([
  'google_aio',
  'chatgpt',
  'gemini',
  'claude',
  'perplexity',
  'google_ai_mode',
]);
/** The engines whose answers the owner may record by hand. */
export const manualVisibilityEngineSchema = z.enum([
  'claude',
  'perplexity',
  'chatgpt',
  'gemini',
  'google_ai_mode',
]);
/** The engines a paid run can ask. */
export const llmEngineSchema = z.enum(['chatgpt', 'gemini']);
/** How a stored answer was obtained. */
export const visibilitySourceSchema = z.enum(['dfs_serp', 'dfs_llm_scraper', 'manual']);
export const rankCheckKindSchema = z.enum(['serp_google', 'serp_bing', 'local_pack', 'maps_pin']);

export const activityEventStatusSchema = z.enum(['ok', 'error', 'pending_approval', 'approved', 'rejected']);
/** Where a verified fact came from. */
export const factSourceKindSchema = z.enum([
  'abr_lookup',
  'licence_register',
  'site_facts_file',
  'owner_confirmed',
]);
/** Where a proof item came from. */
export const localProofSourceSchema = z.enum([
  'manual',
  'generic_csv',
  'servicem8_csv',
  'tradify_csv',
  'simpro_csv',
  'gbp_review',
]);
export const leadVerdictSchema = z.enum(['pending', 'won', 'lost', 'spam']);
export const leadChannelSchema = z.enum(['form', 'phone_call', 'gbp_message', 'manual']);
export const gscPrimarySegmentSchema = z.enum([
  'brand',
  'core_local',
  'conversational_prompt',
  'ambiguous_out_of_area',
  'general_service_guide',
]);
/** Whether a page-speed figure comes from visits to the page, from visits to the whole site or from a test run. */
export const psiMetricSourceSchema = z.enum(['field_url', 'field_origin', 'lab', 'legacy_unknown']);
export const siteDecisionStatusSchema = z.enum(['active', 'superseded', 'rejected']);
export const runStatusSchema = z.enum(['running', 'ok', 'partial', 'failed']);
export const jobKindSchema = z.enum([
  'snapshot',
  'gsc_backfill',
  'crawl',
  'dfs_run',
  'dfs_collect',
  'geo_grid',
  'visibility_batch',
  'prospect_audit',
  'work_order_submit',
  'report_export',
  'backup_export',
  'backup_verify',
  'backup_restore',
  'run_due',
  'report_month_export',
  'site_export',
  'site_purge',
  'alert_checks',
  'webhook_delivery',
  'backup_nightly',
]);
export const jobStateSchema = z.enum([
  'queued',
  'running',
  'succeeded',
  'failed',
  'cancelled',
  'interrupted',
]);

/** The databases of a data directory, always in this order. */
export const storeNameSchema = z.enum(['control', 'dfs', 'gsc', 'workspace']);

export const intSchema = z.int();
export const nonNegativeIntSchema = z.int().min(0);
export const positiveIntSchema = z.int().min(1);
/** US$1 is 1,000,000. */
export const microsSchema = z.int().min(0);
export const jsonRecordSchema = z.record(z.string(), z.unknown());
/** The side of a map grid, in points. */
export const gridSizeSchema = z.union([z.literal(5), z.literal(7)]);
