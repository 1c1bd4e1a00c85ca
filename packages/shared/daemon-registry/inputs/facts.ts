import { z } from 'zod';
import { factSourceKindSchema, localProofSourceSchema, siteDecisionStatusSchema } from '../primitives.ts';
import { optionalBoolean, optionalNullableString, optionalString, siteUidOnly } from './building-blocks.ts';

export const upsertFactInputSchema = z.strictObject({
  siteUid: z.string(),
  factKey: z.string(),
  value: z.unknown(),
  sourceKind: factSourceKindSchema,
  sourceRef: optionalNullableString,
  expiresAt: optionalNullableString,
});

/** A job done in a locality. */
export const addLocalProofInputSchema = z.strictObject({
  siteUid: z.string(),
  locality: z.string(),
  postcode: optionalString,
  serviceSlug: optionalString,
  jobDate: z.string(),
  source: localProofSourceSchema.exactOptional(),
  summary: z.string(),
  assetPath: optionalNullableString,
  reviewExcerpt: optionalNullableString,
});

export const factsInputSchemas = {
  'facts.list': siteUidOnly,
  'facts.upsert': upsertFactInputSchema,
  'proof.add': addLocalProofInputSchema,
};

export const factFilesAndDecisionsInputSchemas = {
  'proof.importCsv': z.strictObject({
    siteUid: z.string(),
    csvText: z.string(),
    /** The job-management program that wrote the file. */
    format: z.enum(['auto', 'servicem8', 'tradify', 'simpro', 'generic']).exactOptional(),
  }),
  /** "pull" reads the site's facts file, "push" writes it. */
  'facts.syncFile': z.strictObject({
    siteUid: z.string(),
    direction: z.enum(['pull', 'push', 'both']),
    /** Only tell what reading the file would change. */
    dryRun: optionalBoolean,
    /** What a dry run answered: whatever the file says otherwise by now is refused. */
    revision: optionalString,
  }),
  'facts.saveDecision': z.strictObject({
    siteUid: z.string(),
    category: z.string(),
    title: z.string(),
    rationale: z.string(),
    status: siteDecisionStatusSchema.exactOptional(),
  }),
  'facts.listDecisions': siteUidOnly,
};
