import { z } from 'zod';
import {
  cadenceModeSchema,
  clientGroupSchema,
  intSchema,
  jsonRecordSchema,
  microsSchema,
  publishPolicySchema,
} from '../primitives.ts';
import {
  optionalBoolean,
  optionalNullableString,
  optionalString,
  optionalStrings,
  siteSelector,
  siteUidOnly,
} from './building-blocks.ts';

/** Null stands for a setting that is not set. */
export const siteSettingsShape = {
  clientGroup: clientGroupSchema.exactOptional(),
  tags: optionalStrings,
  sitemapUrl: optionalNullableString,
  /** The business has a Google Business Profile. */
  hasGbp: optionalBoolean,
  hasLocalGrid: optionalBoolean,
  hasRepo: optionalBoolean,
  repoPath: optionalNullableString,
  /** The application's folder inside the repository. */
  appSubdir: optionalNullableString,
  framework: optionalNullableString,
  publishPolicy: publishPolicySchema.exactOptional(),
  cadenceMode: cadenceModeSchema.exactOptional(),
  gscProperty: optionalNullableString,
  ga4PropertyId: optionalNullableString,
  bingSiteUrl: optionalNullableString,
  countryCode: optionalNullableString,
  /** DataForSEO's code of the place that searches are made from. */
  defaultLocationCode: intSchema.exactOptional(),
  languageCode: optionalString,
  /** Marks the searches for the brand itself. */
  brandExcludeRegex: optionalNullableString,
  brandExcludeFlags: optionalString,
  /** The Google Analytics events that count as enquiries. */
  keyEvents: optionalStrings,
  /** The rules that sort searches into segments. Null stands for the default rules. */
  gscSegmentation: jsonRecordSchema.nullable().exactOptional(),
  serviceAreaTerms: z.array(z.string()).nullable().exactOptional(),
  serviceTerms: z.array(z.string()).nullable().exactOptional(),
  /** The cap on paid checks. Null leaves only the workspace's caps; 0 allows no paid checks. */
  monthlyBudgetMicros: microsSchema.nullable().exactOptional(),
};

export const createSiteInputSchema = z.strictObject({
  slug: z.string(),
  name: z.string(),
  domain: z.string(),
  url: z.string(),
  ...siteSettingsShape,
});

export const updateSiteInputSchema = z.strictObject({
  siteUid: z.string(),
  slug: optionalString,
  name: optionalString,
  domain: optionalString,
  url: optionalString,
  ...siteSettingsShape,
  /** An IANA name. Null stands for the workspace's time zone. */
  timeZone: z.string().max(64).nullable().exactOptional(),
});

export const siteDeleteInputSchema = z.strictObject({
  siteUid: z.string(),
  /** What the owner typed: "purge " and the site's slug. */
  confirm: z.string(),
  linksRemovedByOwner: optionalBoolean,
  async: optionalBoolean,
});

export const siteExportInputSchema = z.strictObject({
  siteUid: z.string(),
  outputPath: z.string(),
  async: optionalBoolean,
});

export const sitesInputSchemas = {
  'sites.health': z.strictObject({ siteUid: optionalString }).optional(),
  'portfolio.list': z
    .strictObject({
      clientGroup: clientGroupSchema.exactOptional(),
      tag: optionalString,
      search: optionalString,
    })
    .optional(),
  'sites.list': z.strictObject({ clientGroup: clientGroupSchema.exactOptional() }).optional(),
  'sites.get': z.strictObject(siteSelector),
  'sites.create': createSiteInputSchema,
  'sites.update': updateSiteInputSchema,
  'sites.delete': siteDeleteInputSchema,
  'sites.purgePlan': siteUidOnly,
  'sites.export': siteExportInputSchema,
  /** Looks in the given folders for the sites' repositories. */
  'sites.matchRepos': z.strictObject({
    searchDirs: z.array(z.string()),
    apply: optionalBoolean,
  }),
  'sites.favicon': siteUidOnly,
};
