/*
 * Validates what callers send to four methods that look at live pages: a check of one page after a
 * change, a run and a list of URL inspections, and a crawl. All four records are strict, so a
 * misspelt key is refused instead of being silently dropped.
 */
import { z } from 'zod';
import { positiveIntSchema } from '../primitives.ts';
import {
  optionalBoolean,
  optionalCount,
  optionalNullableString,
  optionalString,
  siteSelector,
} from './building-blocks.ts';

/** A look at one page on the live site after a change. */
export const canaryVerifyInputSchema = z.strictObject({
  url: z.string(),
  ...siteSelector,
  workOrderId: optionalString,
  /** Ask Search Console about the page 72 hours later. */
  scheduleUrlInspection72h: optionalBoolean,
  expectedH1: optionalString,
  expectedCanonical: optionalString,
  idempotencyKey: optionalString,
});

/**
 * scheduleInHours takes 0 and fractions such as 0.5 but refuses -1. The outer optional() on
 * urlInspection.list lets the whole input be undefined, so it can be called without a record.
 */
export const liveChecksInputSchemas = {
  'canary.verify': canaryVerifyInputSchema,
  'urlInspection.run': z.strictObject({
    siteUid: z.string(),
    urls: z.array(z.string()),
    workOrderId: optionalNullableString,
    scheduleInHours: z.number().min(0).exactOptional(),
  }),
  'urlInspection.list': z
    .strictObject({
      siteUid: optionalString,
      status: z.enum(['pending', 'completed', 'failed']).exactOptional(),
    })
    .optional(),
  'crawl.run': z.strictObject({
    ...siteSelector,
    maxPages: positiveIntSchema.exactOptional(),
    maxDepth: optionalCount,
    checkCompetitors: optionalBoolean,
    async: optionalBoolean,
    idempotencyKey: optionalString,
  }),
};
