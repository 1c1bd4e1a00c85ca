import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  abnValidationSchema,
  auAbnLookupResultSchema,
} from '#shared/daemon-registry/outputs/business-numbers.ts';
import {
  factsFileChangeSchema,
  listedProofSchema,
  localProofRowSchema,
  verifiedFactRowSchema,
} from '#shared/daemon-registry/outputs/facts.ts';
import {
  ownerRecordDeleteResultSchema,
  ownerRecordDeleteInput as serviceOwnerRecordDeleteInput,
} from '#shared/daemon-registry/owner-deletes.ts';
import {
  factSourceKindSchema,
  intSchema,
  siteDecisionStatusSchema,
} from '#shared/daemon-registry/primitives.ts';
import { LONGEST_FACT } from '#shared/longest-fact.ts';
import { nonEmptyText, nullUnlessGiven, oneSite, texts } from '../building-blocks.ts';
import { call } from '../define.ts';

/** A job done in a locality. */
export const localProofSchema = localProofRowSchema.omit({ asset_path: true });

export const siteDecisionSchema = z.object({
  id: z.string(),
  siteUid: z.string(),
  category: z.string(),
  title: z.string(),
  rationale: z.string(),
  status: siteDecisionStatusSchema,
  decidedAt: z.string(),
  updatedAt: z.string(),
  /** Until the owner records it as well, it binds no other agent. */
  onlyByAgent: z.boolean(),
});
export type SiteDecision = z.infer<typeof siteDecisionSchema>;

const ownerRecordDeleteInput = serviceOwnerRecordDeleteInput.extend({ dryRun: z.boolean().default(false) });
const abn = z.string().min(1).max(32);

/** What is verified about a business: facts, jobs done, its business number and the owner's decisions. */
export const factsCalls = {
  'site.factsAndProof': call(
    'Reads the verified facts of a site and the jobs that prove its work.',
    oneSite,
    z.object({
      facts: z.array(verifiedFactRowSchema),
      proofItems: z.array(listedProofSchema.omit({ asset_path: true })),
    }),
  ),
  'site.saveFact': call(
    'Saves a fact with where it came from.',
    oneSite.extend({
      factKey: z.string().min(1).max(80),
      valueText: z.string().min(1).max(LONGEST_FACT),
      /** Counts instead of its text where a fact is put back as it was, which may be a list or a number. */
      value: z.unknown().exactOptional(),
      expiresAt: nullableString.exactOptional(),
      sourceKind: factSourceKindSchema.default('owner_confirmed'),
      sourceRef: nullUnlessGiven.text,
    }),
    verifiedFactRowSchema,
  ),
  'site.addProof': call(
    'Adds a job that the owner typed in.',
    oneSite.extend({
      locality: z.string().min(1).max(120),
      postcode: z.string().max(20).default(''),
      serviceSlug: z.string().max(120).default(''),
      jobDate: z.string().min(4).max(32),
      summary: z.string().min(1).max(1_000),
      reviewExcerpt: nullUnlessGiven.text,
    }),
    localProofSchema,
  ),
  'proof.importCsv': call(
    'Adds the jobs of an exported file, without what would tell who the customers are.',
    oneSite.extend({
      csvText: nonEmptyText,
      /** The job-management program that wrote the file. */
      format: z.enum(['auto', 'servicem8', 'tradify', 'simpro', 'generic']).default('auto'),
    }),
    z.object({
      detectedFormat: z.string(),
      rowsParsed: intSchema,
      itemsImported: intSchema,
      /** Customers' names, numbers and addresses, which are never stored. */
      piiFieldsStripped: intSchema,
      warnings: texts,
    }),
  ),
  'facts.syncFile': call(
    "Reads the facts file in the site's repository, writes it, or both.",
    oneSite.extend({
      direction: z.enum(['pull', 'push', 'both']).default('both'),
      /** Only tells what reading the file would change. */
      dryRun: z.boolean().exactOptional(),
      /** Of the dry run that the owner has seen. */
      revision: z.string().exactOptional(),
    }),
    z.object({
      filePath: z.string(),
      pulledCount: intSchema,
      pushedCount: intSchema,
      changes: z.array(factsFileChangeSchema.strip()).exactOptional(),
      revision: z.string().exactOptional(),
    }),
  ),

  'au.validateAbn': call(
    'Tells by its check digits whether a text can be an Australian Business Number.',
    z.strictObject({ abn }),
    abnValidationSchema.strip(),
  ),
  'au.lookupAbn': call(
    'Looks a business number up in the Australian Business Register, and saves what it says as facts.',
    oneSite.extend({ abn, saveFact: z.boolean().default(true) }),
    auAbnLookupResultSchema.omit({ savedFact: true }).strip(),
  ),

  'facts.delete': call('Deletes a fact.', ownerRecordDeleteInput, ownerRecordDeleteResultSchema),
  'proof.delete': call('Deletes a job.', ownerRecordDeleteInput, ownerRecordDeleteResultSchema),
  'facts.deleteDecision': call('Deletes a decision.', ownerRecordDeleteInput, ownerRecordDeleteResultSchema),

  'facts.listDecisions': call(
    "Lists the owner's decisions about a site.",
    oneSite,
    z.object({ decisions: z.array(siteDecisionSchema) }),
  ),
  'facts.saveDecision': call(
    'Adds a decision.',
    oneSite.extend({
      category: z.string().trim().min(1).max(60),
      title: z.string().trim().min(1).max(200),
      rationale: z.string().trim().min(1).max(2_000),
      status: siteDecisionStatusSchema.default('active'),
    }),
    z.object({ decision: siteDecisionSchema }),
  ),
};
