import { z } from 'zod';
import { cadenceModeSchema, clientGroupSchema, publishPolicySchema } from '../primitives.ts';
import { flagSchema, nullableNumber, nullableString } from './building-blocks.ts';

/** A site as it is stored: flags are 0 or 1, lists are JSON text. */
export const siteRecordSchema = z.object({
  site_uid: z.string(),
  slug: z.string(),
  name: z.string(),
  client_group: clientGroupSchema,
  tags_json: z.string(),
  domain: z.string(),
  url: z.string(),
  sitemap_url: nullableString,
  legacy_folder: nullableString,
  prospect_expires_at: nullableString,
  has_gbp: flagSchema,
  has_local_grid: flagSchema,
  has_repo: flagSchema,
  app_store_id: nullableString,
  linked_aso_slug: nullableString,
  cadence_mode: cadenceModeSchema,
  repo_path: nullableString,
  app_subdir: nullableString,
  framework: nullableString,
  publish_policy: publishPolicySchema,
  build_config_json: z.string(),
  gsc_property: nullableString,
  ga4_property_id: nullableString,
  bing_site_url: nullableString,
  cloudflare_zone_id: nullableString,
  country_code: nullableString,
  default_location_code: z.number(),
  language_code: z.string(),
  brand_exclude_regex: nullableString,
  brand_exclude_flags: z.string(),
  key_events_json: z.string(),
  gsc_segmentation_json: nullableString,
  gsc_ruleset_hash: nullableString,
  /** Null means no cap of the site's own, 0 no paid checks at all. */
  monthly_budget_micros: nullableNumber,
  created_at: z.string(),
  updated_at: z.string(),
  /** Null means the workspace's time zone. */
  time_zone: nullableString,
});
export type SiteRecord = z.infer<typeof siteRecordSchema>;

/** The rules that sort a site's search queries into segments. */
export const siteSegmentationSettingsSchema = z.object({
  ruleVersion: z.string(),
  rulesetHash: z.string(),
  /** What the owner set; null leaves the default terms in force. */
  serviceAreaTerms: z.array(z.string()).nullable(),
  serviceTerms: z.array(z.string()).nullable(),
  defaultServiceAreaTerms: z.array(z.string()),
  effectiveServiceAreaTerms: z.array(z.string()),
  localIntentTerms: z.array(z.string()),
});
export type SiteSegmentationSettings = z.infer<typeof siteSegmentationSettingsSchema>;
