import { z } from 'zod';
import {
  optionalBoolean,
  optionalNullableString,
  optionalString,
  optionalStrings,
} from '#shared/daemon-registry/inputs/building-blocks.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  sitePurgePlanSchema as serviceSitePurgePlanSchema,
  sitePurgeTableCountSchema as serviceSitePurgeTableCountSchema,
} from '#shared/daemon-registry/outputs/site-removal.ts';
import {
  cadenceModeSchema,
  clientGroupSchema,
  intSchema,
  microsSchema,
  publishPolicySchema,
} from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, nullUnlessGiven, oneSite, texts } from '../building-blocks.ts';
import { call } from '../define.ts';
import { startedJob } from '../records/app-job.ts';
import { portfolioRowSchema } from '../records/portfolio-row.ts';
import { siteRecordSchema } from '../records/site-record.ts';

export const sitePurgePlanSchema = serviceSitePurgePlanSchema.extend({
  rows: z.array(serviceSitePurgeTableCountSchema.extend({ rows: intSchema })),
  spendRowsToAnonymise: intSchema,
});
export type SitePurgePlan = z.infer<typeof sitePurgePlanSchema>;

/** The service tells in a sentence what is wrong with one. */
const siteName = z.string();
const searchTerms = z.array(z.string().max(120)).max(200);
const falseUnlessGiven = z.boolean().default(false);

/** The register of sites, and the table of them all. */
export const sitesCalls = {
  'portfolio.list': call(
    'Lists the sites of one group, tag or search with their latest 28 days, and every tag in use.',
    z.strictObject({
      group: z.enum(['all', ...clientGroupSchema.options]).default('all'),
      tag: optionalString,
      search: optionalString,
    }),
    z.object({ rows: z.array(portfolioRowSchema), availableTags: texts }),
  ),
  'sites.get': call('Reads one site, with how its searches are sorted.', oneSite, siteRecordSchema),
  'sites.create': call(
    'Registers a site.',
    z.strictObject({
      name: siteName,
      domain: z.string().min(1).max(255),
      url: z.string().min(1).max(512),
      /** Made from the domain when left out. */
      slug: z.string().min(1).max(80).exactOptional(),
      client_group: clientGroupSchema.default('local_client'),
      tags: texts.default([]),
      has_gbp: falseUnlessGiven,
      has_local_grid: falseUnlessGiven,
      repo_path: nullUnlessGiven.text,
      gsc_property: nullUnlessGiven.text,
      ga4_property_id: nullUnlessGiven.text,
      country_code: nullableString.default('aus'),
      /** The workspace's default when left out. Null sets no cap of the site's own. */
      monthly_budget_micros: microsSchema.nullable().exactOptional(),
    }),
    siteRecordSchema,
  ),
  'sites.update': call(
    'Changes the given fields of a site. Null clears a field.',
    oneSite.extend({
      name: siteName.exactOptional(),
      domain: optionalString,
      /** Where the site begins. */
      url: optionalString,
      client_group: clientGroupSchema.exactOptional(),
      tags: optionalStrings,
      has_gbp: optionalBoolean,
      has_local_grid: optionalBoolean,
      has_repo: optionalBoolean,
      repo_path: optionalNullableString,
      gsc_property: optionalNullableString,
      ga4_property_id: optionalNullableString,
      bing_site_url: optionalNullableString,
      brand_exclude_regex: optionalNullableString,
      /** Null leaves it to the service areas of the site's locations. */
      service_area_terms: searchTerms.nullable().exactOptional(),
      service_terms: searchTerms.nullable().exactOptional(),
      publish_policy: publishPolicySchema.exactOptional(),
      cadence_mode: cadenceModeSchema.exactOptional(),
      monthly_budget_micros: microsSchema.nullable().exactOptional(),
      /** An IANA name. Null goes back to the workspace's time zone. */
      time_zone: z.string().max(64).nullable().exactOptional(),
    }),
    siteRecordSchema,
  ),
  'sites.matchRepos': call(
    "Looks in folders for the sites' repositories, and records each as its site's, over one set by hand.",
    z.strictObject({ scanDirs: z.array(nonEmptyText).min(1) }),
    z.object({
      matched: z.array(
        z.object({
          siteUid: z.string(),
          /** The site's slug. */
          siteName: z.string(),
          domain: z.string(),
          repoPath: z.string(),
          framework: nullableString,
        }),
      ),
    }),
  ),
  'sites.purgePlan': call('Tells what removing a site would take with it.', oneSite, sitePurgePlanSchema),
  'sites.delete': call(
    'Starts to remove a site and everything held about it, or goes on with a removal that stopped.',
    oneSite.extend({
      /** The phrase that the plan asks for. */
      confirm: z.string().min(1).max(200),
      /** The owner took down the published reports that the application cannot reach. */
      linksRemovedByOwner: optionalBoolean,
    }),
    startedJob,
  ),
  'sites.export': call(
    "Starts to write a site's data into a new zip file. An existing file is never replaced.",
    oneSite.extend({ outputPath: nonEmptyText }),
    startedJob,
  ),
};
