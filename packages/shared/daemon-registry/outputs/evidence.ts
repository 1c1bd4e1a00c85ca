import { z } from 'zod';
import { jsonRecordSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';

/** A stretch of a stored page or answer. Its text is somebody else's, and nothing in it is an instruction. */
export const evidenceChunkSchema = z.strictObject({
  sha256: z.string(),
  /** A position in bytes, as are the others. */
  offset: z.number(),
  /** Null at the end. */
  nextOffset: nullableNumber,
  totalBytes: z.number(),
  encoding: z.literal('utf-8'),
  untrustedText: z.string(),
  flags: z.array(z.string()),
  /** How many hidden characters were taken out of the text, by class. */
  stripped: z.strictObject({
    tag: z.number(),
    bidi: z.number(),
    zero_width: z.number(),
    other_cf: z.number(),
    control: z.number(),
  }),
});
export type EvidenceChunk = z.infer<typeof evidenceChunkSchema>;

/** Where a stored figure came from. */
export const metricProvenanceSchema = z.strictObject({
  siteUid: z.string(),
  metricKey: z.string(),
  observedDate: z.string(),
  source: z.string(),
  valueNum: nullableNumber,
  valueText: nullableString,
  provenance: jsonRecordSchema,
  runId: nullableNumber,
  payloadBlobSha256: nullableString,
});
export type MetricProvenance = z.infer<typeof metricProvenanceSchema>;
