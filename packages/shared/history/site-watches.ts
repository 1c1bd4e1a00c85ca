import { z } from 'zod';
import { nonNegativeIntSchema } from '../daemon-registry/primitives.ts';

/** The pages and queries that the owner follows, week against week. */

const watchKindSchema = z.enum(['page', 'query']);
/** A page's path, or an exact query. */
const watchValueSchema = z.string().min(1).max(2048);
export const MAX_SITE_WATCHES = 20;

export const siteWatchesInput = z.strictObject({
  siteUid: z.string().min(1),
  includeEvidence: z.boolean().exactOptional(),
});

export const siteWatchInput = z.strictObject({
  siteUid: z.string().min(1),
  kind: watchKindSchema,
  value: watchValueSchema,
  /** Makes a page the one that the Inbox reviews. */
  pin: z.boolean().exactOptional(),
});
export type SiteWatchInput = z.infer<typeof siteWatchInput>;

export const savedWatchSchema = z.strictObject({
  kind: watchKindSchema,
  value: watchValueSchema,
  addedAt: z.iso.datetime(),
});
export type SavedWatch = z.infer<typeof savedWatchSchema>;

export const savedWatchesSchema = z.strictObject({
  items: z.array(savedWatchSchema).max(MAX_SITE_WATCHES),
  pinnedPath: z.string().nullable(),
});
export type SavedWatches = z.infer<typeof savedWatchesSchema>;

/** Has figures only when every day of the week is final and intact. */
export const watchSampleSchema = z.strictObject({
  /** "unreported" is a page or query without a row, "truncated" a week that a row limit cut short. */
  status: z.enum(['complete', 'unreported', 'missing_days', 'truncated']),
  metrics: z
    .strictObject({
      clicks: nonNegativeIntSchema,
      impressions: nonNegativeIntSchema,
      position: z.number().min(0).nullable(),
    })
    .nullable(),
});
export type WatchSample = z.infer<typeof watchSampleSchema>;

export const siteWatchSchema = savedWatchSchema.extend({
  previous: watchSampleSchema.nullable(),
  current: watchSampleSchema.nullable(),
});
export type SiteWatch = z.infer<typeof siteWatchSchema>;

export const siteWatchesSchema = z.strictObject({
  siteUid: z.string(),
  pinnedPath: z.string().nullable(),
  /** The last of the latest seven days. */
  through: z.iso.date().nullable(),
  previousStart: z.iso.date().nullable(),
  previousEnd: z.iso.date().nullable(),
  currentStart: z.iso.date().nullable(),
  queryScope: z.string(),
  /** "saved" is the list alone, "older" a comparison on old data, "waiting" one that lacks final days. */
  state: z.enum(['saved', 'current', 'older', 'unlinked', 'waiting']),
  items: z.array(siteWatchSchema).max(MAX_SITE_WATCHES),
});
export type SiteWatches = z.infer<typeof siteWatchesSchema>;
