import { z } from 'zod';
import {
  bingSyncResultSchema,
  gbpImportResultSchema,
  gbpSyncResultSchema,
  directoryProfileSchema as serviceDirectoryProfileSchema,
  gbpSummarySchema as serviceGbpSummarySchema,
} from '#shared/daemon-registry/outputs/local-sources.ts';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, nullableBoolean, oneSite } from '../building-blocks.ts';
import { call } from '../define.ts';

const keyword = serviceGbpSummarySchema.shape.topKeywords.element;

export const gbpSummarySchema = serviceGbpSummarySchema.strip().extend({
  topKeywords: z.array(keyword.strip()),
});
export type GbpSummary = z.infer<typeof gbpSummarySchema>;

export const directoryProfileSchema = serviceDirectoryProfileSchema.strip().extend({
  /** Whether name, address and phone match the site's; null when nobody compared them. */
  nap_match: nullableBoolean,
});
export type DirectoryProfile = z.infer<typeof directoryProfileSchema>;

const profiles = z.array(directoryProfileSchema);

/** Where else a local business is found: Google Business Profile, directories and Bing. */
export const localSourcesCalls = {
  'gbp.summary': call("Reads a site's latest Business Profile figures.", oneSite, gbpSummarySchema),
  'gbp.importCsv': call(
    'Takes Business Profile figures from the text of an exported file.',
    z.strictObject({ siteUid: nonEmptyText, csvText: nonEmptyText }),
    gbpImportResultSchema.omit({ siteUid: true, dateRange: true }).strip(),
  ),
  'gbp.sync': call(
    'Fetches the Business Profile figures of the latest days, or says why it cannot.',
    z.strictObject({ siteUid: nonEmptyText, days: z.int().min(7).max(90).default(28) }),
    gbpSyncResultSchema.omit({ siteUid: true }).strip(),
  ),
  'directories.list': call("Lists a site's directory listings.", oneSite, z.object({ profiles })),
  'directories.check': call(
    'Visits the given directory listings, or those the service knows to look for.',
    z.strictObject({
      siteUid: nonEmptyText,
      directories: z.array(z.object({ name: nonEmptyText, url: nonEmptyText })).exactOptional(),
    }),
    z.object({ profiles, checked: intSchema }),
  ),
  'bing.sync': call(
    "Fetches a site's figures from Bing Webmaster Tools, or says why it cannot.",
    oneSite,
    bingSyncResultSchema.omit({ siteUid: true }).strip(),
  ),
};
