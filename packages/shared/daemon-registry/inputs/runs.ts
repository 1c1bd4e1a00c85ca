/*
 * Validates input for starting runs, following the jobs behind longer work and reading stored
 * evidence and the origin of a metric. The record for paid checks is one flat shape shared by all
 * its actions, so it does not enforce which fields go with which action. Jobs are addressed by a
 * jobId string, which get, wait and cancel each require.
 */
import { z } from 'zod';
import { paidRunModeSchema } from '../paid-preview.ts';
import {
  clientGroupSchema,
  gridSizeSchema,
  intSchema,
  jobKindSchema,
  jobStateSchema,
  llmEngineSchema,
  positiveIntSchema,
} from '../primitives.ts';
import {
  optionalBoolean,
  optionalCount,
  optionalNumber,
  optionalString,
  optionalStrings,
  siteSelector,
} from './building-blocks.ts';

/** A run of paid checks. */
export const dfsRunInputSchema = z.strictObject({
  ...siteSelector,
  action: z.enum([
    'serp',
    'maps_grid',
    'keywords',
    'backlinks',
    'llm_visibility',
    'collect_pending',
    'user_data',
  ]),
  /** Price the run without starting it. */
  dryRun: optionalBoolean,
  mode: paidRunModeSchema.exactOptional(),
  queries: optionalStrings,
  keywords: optionalStrings,
  engines: z.array(llmEngineSchema).exactOptional(),
  samples: positiveIntSchema.exactOptional(),
  forceWebSearch: optionalBoolean,
  isCostProofRun: optionalBoolean,
  locationCode: intSchema.exactOptional(),
  languageCode: optionalString,
  loadAio: optionalBoolean,
  gridSize: gridSizeSchema.exactOptional(),
  centerLat: optionalNumber,
  centerLng: optionalNumber,
  radiusKm: optionalNumber,
  async: optionalBoolean,
  idempotencyKey: optionalString,
});

/**
 * Shared by jobs.get and jobs.cancel, so a field added here is accepted by both. jobs.wait
 * declares its own record because it also takes a timeout.
 */
const jobIdOnly = z.strictObject({ jobId: z.string() });

/**
 * runs.snapshot and runs.runDue can be called with no input at all, but runs.gscBackfill needs a
 * record even though its own fields are optional. In jobs.list, state takes one state or an array
 * of them, so a handler must deal with both forms and with an empty array.
 */
export const runsInputSchemas = {
  'runs.snapshot': z
    .strictObject({
      ...siteSelector,
      clientGroup: clientGroupSchema.exactOptional(),
      async: optionalBoolean,
      idempotencyKey: optionalString,
    })
    .optional(),
  'runs.gscBackfill': z.strictObject({
    ...siteSelector,
    months: positiveIntSchema.exactOptional(),
    async: optionalBoolean,
    idempotencyKey: optionalString,
  }),
  'runs.dfs': dfsRunInputSchema,
  'runs.runDue': z.strictObject({ async: optionalBoolean }).optional(),
  'runs.list': z.strictObject({ siteUid: optionalString, limit: optionalCount }).optional(),
  'jobs.list': z
    .strictObject({
      siteUid: optionalString,
      kind: jobKindSchema.exactOptional(),
      state: z.union([jobStateSchema, z.array(jobStateSchema)]).exactOptional(),
      limit: optionalCount,
      /** Where the page before ended. */
      cursor: optionalString,
    })
    .optional(),
  'jobs.get': jobIdOnly,
  'jobs.wait': z.strictObject({ jobId: z.string(), timeoutMs: optionalCount }),
  'jobs.cancel': jobIdOnly,
  'evidence.read': z.strictObject({
    sha256: z.string(),
    offset: optionalCount,
    maxBytes: optionalCount,
  }),
  'provenance.inspect': z.strictObject({
    siteUid: z.string(),
    metricKey: z.string(),
    observedDate: optionalString,
  }),
};
