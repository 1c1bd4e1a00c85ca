/*
 * Validates input for listing a site's releases and for managing them through a single method that
 * covers logging, freezes and verdicts.
 */
import { z } from 'zod';
import {
  intSchema,
  positiveIntSchema,
  releaseDetectionSourceSchema,
  releaseVerdictSchema,
} from '../primitives.ts';
import {
  optionalBoolean,
  optionalNullableString,
  optionalString,
  optionalStrings,
  siteSelector,
  siteUidOnly,
} from './building-blocks.ts';

/**
 * One flat record serves five actions, and the schema ties no field to an action: 'log' passes
 * without a releaseDate, and 'set_freeze' passes with a verdict. Code that handles an action has
 * to check for the fields it needs.
 */
export const releaseManageInputSchema = z.strictObject({
  ...siteSelector,
  action: z.enum(['log', 'set_freeze', 'lift_freeze', 'evaluate_verdict', 'sign_off_verdict']),
  releaseId: intSchema.exactOptional(),
  releaseDate: optionalString,
  label: optionalString,
  commitSha: optionalNullableString,
  detectionSource: releaseDetectionSourceSchema.exactOptional(),
  /** The beginnings of the addresses that the release touched. */
  affectedPrefixes: optionalStrings,
  issues: optionalStrings,
  postCrawlReadDate: optionalNullableString,
  freezeActive: optionalBoolean,
  windowDays: positiveIntSchema.exactOptional(),
  verdict: releaseVerdictSchema.exactOptional(),
  notes: optionalNullableString,
  idempotencyKey: optionalString,
});

export const releasesInputSchemas = {
  'releases.list': siteUidOnly,
  'releases.manage': releaseManageInputSchema,
};
