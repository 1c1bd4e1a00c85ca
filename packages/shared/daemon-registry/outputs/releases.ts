import { z } from 'zod';
import { releaseVerdictCardSchema } from '../../releases/release-verdict-card.ts';
import { releaseDetectionSourceSchema, releaseVerdictSchema } from '../primitives.ts';
import { flagSchema, nullableString } from './building-blocks.ts';

/** A release as it is stored. */
export const siteReleaseRecordSchema = z.object({
  id: z.number(),
  site_uid: z.string(),
  release_date: z.string(),
  label: z.string(),
  commit_sha: nullableString,
  detection_source: releaseDetectionSourceSchema,
  issues_json: z.string(),
  affected_prefixes_json: z.string(),
  /** Also the day on which the route freeze ends. */
  post_crawl_read_date: nullableString,
  freeze_active: flagSchema,
  verdict: releaseVerdictSchema.nullable(),
  verdict_metrics_json: nullableString,
  verdict_signed_at: nullableString,
  notes: nullableString,
  /** 0 while the verdict is provisional; null when nobody has evaluated it. */
  verdict_is_final: flagSchema.nullable(),
  verdict_ready_date: nullableString,
});
export type SiteReleaseRecord = z.infer<typeof siteReleaseRecordSchema>;

/** A site's releases with their read-backs. */
export const siteReleasesSchema = z.object({
  releases: z.array(siteReleaseRecordSchema),
  /** How many there are, where only the newest fit into the answer. */
  total: z.number().exactOptional(),
  verdictCards: z.array(releaseVerdictCardSchema),
  activeFreeze: z.object({ active: z.boolean(), until: nullableString }),
});
export type SiteReleases = z.infer<typeof siteReleasesSchema>;
