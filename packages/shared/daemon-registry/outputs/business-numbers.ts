import { z } from 'zod';
import { nullableString } from './building-blocks.ts';
import { verifiedFactRowSchema } from './facts.ts';

/** Whether a text can be an Australian Business Number, by its check digits alone. */
export const abnValidationSchema = z.strictObject({
  valid: z.boolean(),
  normalized: z.string(),
  formatted: nullableString,
  error: z.string().exactOptional(),
});
export type AbnValidation = z.infer<typeof abnValidationSchema>;

/** What the Australian Business Register says of a number. */
export const auAbnLookupResultSchema = z.strictObject({
  abn: z.string(),
  formatted: z.string(),
  checksumValid: z.boolean(),
  /** False when the register was not asked, for want of the owner's key. */
  abrQueried: z.boolean(),
  entityName: nullableString,
  abnStatus: nullableString,
  gstRegistered: z.boolean().nullable(),
  state: nullableString,
  postcode: nullableString,
  /** The fact that was made of the answer. */
  savedFact: verifiedFactRowSchema.nullable(),
  note: z.string().exactOptional(),
});
export type AuAbnLookupResult = z.infer<typeof auAbnLookupResultSchema>;
