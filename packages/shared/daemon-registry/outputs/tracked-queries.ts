import { z } from 'zod';
import { intSchema, rankCheckKindSchema } from '../primitives.ts';
import { flagSchema, nullableInt, nullableNumber, nullableString } from './building-blocks.ts';

/** A query that a site's rankings are checked for. */
export const trackedQuerySchema = z.object({
  id: intSchema,
  siteUid: z.string(),
  kind: z.enum(['serp_google', 'maps_grid', 'maps_pin']),
  queryText: z.string(),
  locationCode: nullableInt,
  locationName: nullableString,
  active: z.boolean(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type TrackedQuery = z.infer<typeof trackedQuerySchema>;

/** A tracked search, map point or AI prompt as it is stored. */
export const trackedTargetRecordSchema = z.object({
  id: z.number(),
  /** Names the target for good; composed by whoever adds it. */
  target_key: z.string(),
  site_uid: z.string(),
  location_id: nullableString,
  kind: z.enum(['serp_google', 'serp_bing', 'maps_grid', 'maps_pin', 'ai_chatgpt', 'ai_gemini']),
  query_text: z.string(),
  /** The search-data provider's code. */
  location_code: z.number(),
  location_name: z.string(),
  /** Latitude and longitude joined by a comma, or empty. */
  location_coordinate: z.string(),
  grid_row: nullableNumber,
  grid_col: nullableNumber,
  label: z.string(),
  load_aio: flagSchema,
  force_web_search: flagSchema,
  /** 0 while the target is paused. */
  active: flagSchema,
  created_at: z.string(),
  updated_at: z.string(),
});
export type TrackedTargetRecord = z.infer<typeof trackedTargetRecordSchema>;

/** What one ranking check found, as it is stored. */
export const rankObservationRecordSchema = z.object({
  id: z.number(),
  site_uid: z.string(),
  target_id: nullableNumber,
  observed_at: z.string(),
  observed_date: z.string(),
  kind: rankCheckKindSchema,
  query_text: z.string(),
  location_label: z.string(),
  location_coordinate: z.string(),
  /** 1 at the top; null when the site was not found. */
  rank_pos: nullableNumber,
  matched_url: nullableString,
  matched_cid: nullableString,
  /** Null when the check did not look for an AI Overview. */
  aio_present: flagSchema.nullable(),
  aio_cited: flagSchema.nullable(),
  own_rating: nullableNumber,
  own_reviews: nullableNumber,
  top3_competitors_json: z.string(),
  dfs_cache_key: nullableString,
  cost_micros: z.number(),
  /** Null when not recorded, which says nothing about where the answer came from. */
  reused_from_cache: flagSchema.nullable(),
  data_observed_at: nullableString,
});
export type RankObservationRecord = z.infer<typeof rankObservationRecordSchema>;
