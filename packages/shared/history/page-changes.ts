import { z } from 'zod';
import { searchPeriodSchema } from '../search/search-changes.ts';

/** What the crawl saw change on a site's pages. It takes no part in proposals or verdicts. */

export const pageChangesInput = z.strictObject({
  siteUid: z.string().min(1),
  /** The day whose changes no release names yet. */
  unloggedDay: z.iso.date().exactOptional(),
});
export type PageChangesInput = z.infer<typeof pageChangesInput>;

export const pageObservationSchema = z.strictObject({
  title: z.string().nullable(),
  h1: z.string().nullable(),
  canonical: z.string().nullable(),
  wordCount: z.number().nullable(),
  textHash: z.string().nullable(),
});
export type PageObservation = z.infer<typeof pageObservationSchema>;

const pagePeriodSchema = searchPeriodSchema.omit({ position: true });

export const pageChangeSchema = z.strictObject({
  url: z.string(),
  path: z.string(),
  /** The address had a query, left out here; `variant` tells such pages apart. */
  queryOmitted: z.boolean().exactOptional(),
  variant: z.string().exactOptional(),
  day: z.string(),
  previousDay: z.string(),
  observedAt: z.string(),
  previousObservedAt: z.string(),
  fields: z.array(z.enum(['title', 'heading', 'canonical', 'text', 'links'])),
  before: pageObservationSchema,
  after: pageObservationSchema,
  /** The lists may be shortened; the counts never are. */
  links: z
    .strictObject({
      added: z.array(z.string()),
      removed: z.array(z.string()),
      addedCount: z.number(),
      removedCount: z.number(),
    })
    .nullable(),
  /** The path of a page that is new since the previous check, if a link there is all that changed. */
  newPage: z.string().exactOptional(),
  release: z.strictObject({ id: z.string(), title: z.string(), date: z.string() }).nullable(),
  performance: z.strictObject({
    state: z.enum(['ready', 'waiting', 'incomplete', 'unlinked']),
    measuredPath: z.string().exactOptional(),
    before: pagePeriodSchema,
    after: pagePeriodSchema,
  }),
});
export type PageChange = z.infer<typeof pageChangeSchema>;

export const pageChangesSchema = z.strictObject({
  siteUid: z.string(),
  timeZone: z.string(),
  property: z.string().nullable(),
  dataThrough: z.string().nullable(),
  stale: z.boolean(),
  latestObservedAt: z.string().nullable(),
  /** Changes held, beyond those listed too. */
  total: z.number(),
  changes: z.array(pageChangeSchema),
});
export type PageChanges = z.infer<typeof pageChangesSchema>;
