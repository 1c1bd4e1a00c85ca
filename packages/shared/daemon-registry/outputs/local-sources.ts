import { z } from 'zod';
import { intSchema } from '../primitives.ts';
import { flagSchema, nullableInt, nullableNumber, nullableString } from './building-blocks.ts';

/** What Google's Business Profile, Bing, the App Store and business directories say about a site. */

export const gbpImportResultSchema = z.strictObject({
  siteUid: z.string(),
  rowsImported: intSchema,
  callsTotal: nullableNumber,
  directionsTotal: nullableNumber,
  websiteClicksTotal: nullableNumber,
  searchKeywordsCount: intSchema,
  dateRange: z.strictObject({ start: nullableString, end: nullableString }),
});
export type GbpImportResult = z.infer<typeof gbpImportResultSchema>;

export const gbpSyncResultSchema = z.strictObject({
  siteUid: z.string(),
  mode: z.enum(['api', 'skipped']),
  reason: z.string().exactOptional(),
  metricsStored: intSchema,
});
export type GbpSyncResult = z.infer<typeof gbpSyncResultSchema>;

export const gbpSummarySchema = z.strictObject({
  siteUid: z.string(),
  observedAt: nullableString,
  source: z.enum(['gbp_api', 'gbp_csv']).nullable(),
  /** How many days the figures are of: of the 28 up to then, and of those before that Google counted together with them. */
  knownDays: intSchema.exactOptional(),
  calls: nullableNumber,
  directions: nullableNumber,
  websiteClicks: nullableNumber,
  reviewsCount: nullableInt,
  avgRating: nullableNumber,
  topKeywords: z.array(z.strictObject({ keyword: z.string(), impressions: intSchema })),
});
export type GbpSummary = z.infer<typeof gbpSummarySchema>;

export const bingSyncResultSchema = z.strictObject({
  siteUid: z.string(),
  synced: z.boolean(),
  reason: z.string().exactOptional(),
  indexedPages: nullableInt,
  clicks: nullableInt,
  impressions: nullableInt,
  copilotCitations: nullableInt,
});
export type BingSyncResult = z.infer<typeof bingSyncResultSchema>;

export const appStoreCheckSchema = z.strictObject({
  siteUid: z.string(),
  appStoreId: nullableString,
  appName: nullableString,
  bundleId: nullableString,
  averageRating: nullableNumber,
  ratingCount: nullableInt,
  /** Null, like the two fields below, when the site could not be read. */
  hasSmartAppBanner: z.boolean().nullable(),
  smartAppBannerAppId: nullableString,
  hasSoftwareApplicationJsonLd: z.boolean().nullable(),
  outboundStoreLinks: z.array(z.string()),
  issues: z.array(z.string()),
  checkedAtUtc: z.string(),
});
export type AppStoreCheck = z.infer<typeof appStoreCheckSchema>;

/** A listing in a business directory as it is stored. */
export const directoryProfileSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  directory_name: z.string(),
  profile_url: z.string(),
  http_status: nullableInt,
  /** 1 when name, address and phone match the site's, 0 when not, null when nobody compared them. */
  nap_match: flagSchema.nullable(),
  rating: nullableNumber,
  review_count: nullableInt,
  verified_at: nullableString,
  notes: nullableString,
});
export type DirectoryProfile = z.infer<typeof directoryProfileSchema>;
