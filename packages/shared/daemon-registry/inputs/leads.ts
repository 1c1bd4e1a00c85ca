import { z } from 'zod';
import { leadVerdictSchema, nonNegativeIntSchema } from '../primitives.ts';
import { optionalCount, optionalString } from './building-blocks.ts';

/** "qualified" is a genuine enquiry that is neither won nor lost yet. */
export const leadVerdictInputSchema = z.enum([...leadVerdictSchema.options, 'qualified']);

export const leadsInputSchemas = {
  'leads.list': z.strictObject({ siteUid: z.string(), limit: optionalCount }),
  'leads.sync': z.strictObject({ siteUid: z.string(), endpointUrl: optionalString }),
  'leads.updateVerdict': z.strictObject({
    id: z.string(),
    verdict: leadVerdictInputSchema,
    jobValueCents: nonNegativeIntSchema.nullable().exactOptional(),
  }),
  'leads.saveConfig': z.strictObject({
    siteUid: z.string(),
    endpointUrl: z.string(),
    authToken: optionalString,
  }),
};
