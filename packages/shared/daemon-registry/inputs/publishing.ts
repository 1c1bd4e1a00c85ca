/*
 * Validates input for listing, saving and deleting publish targets and for publishing a report to
 * one of them.
 */
import { z } from 'zod';
import { jsonRecordSchema, publishTargetKindSchema } from '../primitives.ts';
import { noInput, optionalBoolean, optionalString } from './building-blocks.ts';

/** Without an id it is a new target. */
export const savePublishTargetInputSchema = z.strictObject({
  id: optionalString,
  name: z.string(),
  kind: publishTargetKindSchema,
  config: jsonRecordSchema,
  secret: optionalString,
  siteUid: optionalString,
});

/**
 * Publishing requires both ids, but any string passes as one here; this check does not tell
 * whether the report or the target exists.
 */
export const publishingInputSchemas = {
  'publishTargets.list': noInput,
  'publishTargets.save': savePublishTargetInputSchema,
  'publishTargets.delete': z.strictObject({ id: z.string() }),
  'reports.publish': z.strictObject({
    reportId: z.string(),
    targetId: z.string(),
    dryRun: optionalBoolean,
  }),
};
