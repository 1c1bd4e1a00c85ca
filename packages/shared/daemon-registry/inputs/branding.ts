import { z } from 'zod';
import { optionalBoolean, optionalNullableString } from './building-blocks.ts';

/** The identity that client reports carry. The window keeps its own limits on the same fields. */
export const whiteLabelConfigSchema = z.strictObject({
  enabled: z.boolean(),
  agencyName: z.string(),
  logoDataUri: optionalNullableString,
  accentColor: optionalNullableString,
  footerText: optionalNullableString,
  hideProductCredit: optionalBoolean,
});
export type WhiteLabelConfig = z.infer<typeof whiteLabelConfigSchema>;

/** Null names the agency's default. */
const brandingScope = z.string().min(1).nullable().exactOptional();

export const brandingInputSchemas = {
  'reports.getBranding': z
    .strictObject({
      siteUid: brandingScope,
      /** Settings to check as they would be saved, without saving them. */
      preview: whiteLabelConfigSchema.nullable().exactOptional(),
    })
    .optional(),
  'reports.saveBranding': z.strictObject({
    siteUid: brandingScope,
    branding: whiteLabelConfigSchema.nullable(),
    /** The revision that the caller last read. */
    expectedRevision: z
      .string()
      .regex(/^[0-9a-f]{64}$/)
      .exactOptional(),
  }),
};
