import { z } from 'zod';
import { factSourceKindSchema, localProofSourceSchema, siteDecisionStatusSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

/** A fact about the business as it is stored. A site has one for each key. */
export const verifiedFactRowSchema = z.object({
  id: z.string(),
  site_uid: z.string(),
  fact_key: z.string(),
  value_json: z.string(),
  source_kind: factSourceKindSchema,
  source_ref: nullableString,
  verified_at: z.string(),
  expires_at: nullableString,
});
export type VerifiedFactRow = z.infer<typeof verifiedFactRowSchema>;

/** A job done in a locality as it is stored. Postcode and service are empty when unknown. */
export const localProofRowSchema = z.object({
  id: z.string(),
  site_uid: z.string(),
  locality: z.string(),
  postcode: z.string(),
  service_slug: z.string(),
  job_date: z.string(),
  source: localProofSourceSchema,
  summary: z.string(),
  asset_path: nullableString,
  review_excerpt: nullableString,
  created_at: z.string(),
});
export type LocalProofRow = z.infer<typeof localProofRowSchema>;

export const listedProofSchema = localProofRowSchema.extend({
  /** Such a job backs nothing until the owner has added it too. */
  only_by_agent: z.boolean(),
});

/** A decision about a site as it is stored. */
export const siteDecisionSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  category: z.string(),
  title: z.string(),
  rationale: z.string(),
  status: siteDecisionStatusSchema,
  metadata_json: z.string(),
  decided_at: z.string(),
  updated_at: z.string(),
});
export type SiteDecision = z.infer<typeof siteDecisionSchema>;

/** A fact that the file has and the site hasn't, or that reads otherwise in it. Values are JSON texts. */
export const factsFileChangeSchema = z.strictObject({
  factKey: z.string(),
  before: nullableString,
  after: z.string(),
  /** The site's value stays, since the owner or a register has confirmed it. */
  isKept: z.literal(true).exactOptional(),
});
export type FactsFileChange = z.infer<typeof factsFileChangeSchema>;

export const factsFileSyncResultSchema = z.strictObject({
  siteUid: z.string(),
  filePath: z.string(),
  /** Pull reads the file into the facts, push writes the facts to the file. */
  direction: z.enum(['pull', 'push', 'both']),
  pulledCount: z.number(),
  pushedCount: z.number(),
  /** Of a dry run. */
  changes: z.array(factsFileChangeSchema).exactOptional(),
  revision: z.string().exactOptional(),
});
export type FactsFileSyncResult = z.infer<typeof factsFileSyncResultSchema>;

export const proofImportResultSchema = z.strictObject({
  siteUid: z.string(),
  detectedFormat: z.string(),
  rowsParsed: z.number(),
  itemsImported: z.number(),
  /** Customers' names, numbers and addresses, which are never stored. */
  piiFieldsStripped: z.number(),
  warnings: z.array(z.string()),
});
export type ProofImportResult = z.infer<typeof proofImportResultSchema>;
