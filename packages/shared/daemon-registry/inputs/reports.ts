/*
 * Validates input for exporting, listing and previewing reports.
 */
import { z } from 'zod';
import { monthKeySchema } from '../month-key.ts';
import { positiveIntSchema } from '../primitives.ts';
import { optionalBoolean, optionalCount, optionalString, siteSelector } from './building-blocks.ts';

/**
 * rangeDays and month may be sent together, as nothing here makes one exclude the other. A month
 * such as 2024-13 is refused by its pattern.
 */
export const reportExportInputSchema = z.strictObject({
  ...siteSelector,
  format: z.enum(['html', 'pdf', 'both']).exactOptional(),
  rangeDays: positiveIntSchema.exactOptional(),
  outputDir: optionalString,
  includeDraftVerdicts: optionalBoolean,
  idempotencyKey: optionalString,
  async: optionalBoolean,
  month: monthKeySchema.exactOptional(),
});

/**
 * The preview repeats the export's period and draft fields but is strict, so it refuses format,
 * outputDir, idempotencyKey and async.
 */
export const reportsInputSchemas = {
  'reports.export': reportExportInputSchema,
  'reports.list': z.strictObject({ siteUid: optionalString, limit: optionalCount }).optional(),
  'reports.preview': z.strictObject({
    ...siteSelector,
    rangeDays: positiveIntSchema.exactOptional(),
    includeDraftVerdicts: optionalBoolean,
    month: monthKeySchema.exactOptional(),
  }),
};
