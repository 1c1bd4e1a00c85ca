import { z } from 'zod';
import { clientGroupSchema, nonNegativeIntSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

/** A site of the old setup that is here already. */
export const legacyExistingSiteSchema = z.strictObject({
  siteUid: z.string(),
  slug: z.string(),
  name: z.string(),
  domain: z.string(),
  matchedBy: z.enum(['domain', 'slug']),
  /** What differs between the two. */
  fields: z.array(
    z.strictObject({
      field: z.string(),
      label: z.string(),
      current: nullableString,
      incoming: nullableString,
    }),
  ),
  /** What else overwriting this site brings in, in words. */
  alsoAdds: z.array(z.string()),
  /** Only sites that the owner named are overwritten. */
  overwrite: z.boolean(),
});
export type LegacyExistingSite = z.infer<typeof legacyExistingSiteSchema>;

export const legacyNewSiteSchema = z.strictObject({
  slug: z.string(),
  name: z.string(),
  domain: z.string(),
  group: clientGroupSchema,
  /** Who put the site in its group: the owner, the old setup, or a guess from the site's old settings. */
  groupFrom: z.enum(['chosen', 'old_portfolio', 'guessed', 'none']),
});
export type LegacyNewSite = z.infer<typeof legacyNewSiteSchema>;

/** What the import of an older, folder-based setup did, or would do when it was a dry run. */
export const legacyImportResultSchema = z.strictObject({
  dryRun: z.boolean(),
  sitesImported: z.number(),
  sitesUpdated: z.number(),
  releasesImported: z.number(),
  trackedTargetsImported: z.number(),
  historyRowsImported: z.number(),
  blobsStored: z.number(),
  dfsLedgerRowsImported: z.number(),
  dfsKeywordMetricsImported: z.number(),
  reposMatched: z.number(),
  googlePropertiesAvailable: z.array(z.string()),
  warnings: z.array(z.string()),
  existingSites: z.array(legacyExistingSiteSchema).exactOptional(),
  newSites: z.array(legacyNewSiteSchema).exactOptional(),
  sitesLeftAlone: nonNegativeIntSchema.exactOptional(),
});
export type LegacyImportResult = z.infer<typeof legacyImportResultSchema>;
