import { z } from 'zod';
import { legacyImportInputSchema } from '#shared/daemon-registry/inputs/legacy-import.ts';
import {
  legacyExistingSiteSchema,
  legacyNewSiteSchema,
} from '#shared/daemon-registry/outputs/legacy-import.ts';
import { nonNegativeIntSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, texts } from '../building-blocks.ts';
import { call } from '../define.ts';

const { overwriteSiteUids, siteGroups } = legacyImportInputSchema.shape;
const change = legacyExistingSiteSchema.shape.fields.element;

/** A site that is here already, with what the import would change. */
export const legacyImportExistingSiteSchema = legacyExistingSiteSchema
  .strip()
  .extend({ fields: z.array(change.strip()) });
export type LegacyImportExistingSite = z.infer<typeof legacyImportExistingSiteSchema>;

export const legacyImportNewSiteSchema = legacyNewSiteSchema.strip();
export type LegacyImportNewSite = z.infer<typeof legacyImportNewSiteSchema>;

export const legacyImportCalls = {
  'settings.importLegacy': call(
    'Imports an older portfolio that was kept in folders, or tells what that would do.',
    z.strictObject({
      seoRoot: nonEmptyText,
      /** Tells which Google properties belong to which site. */
      googleConfigPath: z.string().nullable().exactOptional(),
      dryRun: z.boolean().default(true),
      /** Other sites that are here already stay as they are. */
      overwriteSiteUids: overwriteSiteUids.unwrap().default([]),
      /** For new sites, by their slug in the old portfolio. */
      siteGroups: siteGroups.unwrap().default({}),
    }),
    z.object({
      dryRun: z.boolean(),
      sitesImported: nonNegativeIntSchema,
      releasesImported: nonNegativeIntSchema,
      /** Past requests to DataForSEO. */
      spendRowsImported: nonNegativeIntSchema,
      keywordMetricsImported: nonNegativeIntSchema,
      warnings: texts,
      sitesUpdated: nonNegativeIntSchema,
      sitesLeftAlone: nonNegativeIntSchema,
      existingSites: z.array(legacyImportExistingSiteSchema),
      newSites: z.array(legacyImportNewSiteSchema),
    }),
  ),
};
