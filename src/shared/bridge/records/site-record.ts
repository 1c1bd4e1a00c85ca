import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { siteSegmentationSettingsSchema } from '#shared/daemon-registry/outputs/sites.ts';
import {
  cadenceModeSchema,
  clientGroupSchema,
  intSchema,
  microsSchema,
  publishPolicySchema,
} from '#shared/daemon-registry/primitives.ts';
import { texts } from '../building-blocks.ts';

/** A registered site, under the names its record is stored with. */
export const siteRecordSchema = z.object({
  site_uid: z.string(),
  slug: z.string(),
  name: z.string(),
  client_group: clientGroupSchema,
  tags: texts,
  domain: z.string(),
  url: z.string(),
  sitemap_url: nullableString,
  has_gbp: z.boolean(),
  has_local_grid: z.boolean(),
  has_repo: z.boolean(),
  app_store_id: nullableString,
  cadence_mode: cadenceModeSchema,
  repo_path: nullableString,
  app_subdir: nullableString,
  framework: nullableString,
  publish_policy: publishPolicySchema,
  gsc_property: nullableString,
  ga4_property_id: nullableString,
  bing_site_url: nullableString,
  country_code: nullableString,
  /** DataForSEO's code of the place that searches are made from. */
  default_location_code: intSchema,
  language_code: z.string(),
  brand_exclude_regex: nullableString,
  brand_exclude_flags: z.string(),
  /** Null sets no cap of the site's own; 0 forbids its paid checks. */
  monthly_budget_micros: microsSchema.nullable(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Null means the workspace's time zone. */
  time_zone: nullableString.exactOptional(),
  /** The day by which the owner means to decide on a prospect. */
  prospect_expires_at: nullableString.exactOptional(),
  /** How the site's searches are sorted. Only `sites.get` tells. */
  segmentation: siteSegmentationSettingsSchema.omit({ rulesetHash: true }).exactOptional(),
});
export type SiteRecord = z.infer<typeof siteRecordSchema>;
