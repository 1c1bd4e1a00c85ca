import { z } from 'zod';
import {
  enquirySummaryInputSchema,
  enquirySummaryResultSchema,
} from '#shared/daemon-registry/enquiry-summary.ts';
import { optionalCount, optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { leadVerdictInputSchema } from '#shared/daemon-registry/inputs/leads.ts';
import { nullableCount, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  leadSummarySchema,
  leadReceiptSchema as serviceLeadReceiptSchema,
} from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, oneSite } from '../building-blocks.ts';
import { call } from '../define.ts';

const { forward_outcome, qualified_at } = serviceLeadReceiptSchema.shape;

/** An enquiry, under the names it is stored with. */
export const leadReceiptSchema = serviceLeadReceiptSchema
  .extend({
    forward_outcome: forward_outcome.exactOptional(),
    qualified_at: qualified_at.exactOptional(),
  })
  .strip();
export type LeadReceipt = z.infer<typeof leadReceiptSchema>;

const { month, days } = enquirySummaryInputSchema.shape;

export const enquiriesCalls = {
  'leads.list': call(
    "Lists a site's newest enquiries, 200 unless told otherwise, and counts all. Without tracking the counts are null.",
    oneSite.extend({ limit: optionalCount }),
    z.object({
      receipts: z.array(leadReceiptSchema),
      summary: leadSummarySchema.omit({ enquiries: true }).strip(),
      workerAddress: nullableString,
    }),
  ),
  'leads.sync': call(
    "Fetches new enquiries from the site's own Worker.",
    oneSite.extend({ endpointUrl: optionalString }),
    z.object({ synced: intSchema, wonCount: intSchema, pendingCount: intSchema }),
  ),
  'leads.saveConfig': call(
    "Saves the address of the Worker that receives the site's enquiries. Without a token, the saved one stays.",
    oneSite.extend({ endpointUrl: nonEmptyText, authToken: optionalString }),
    z.object({ saved: z.boolean() }),
  ),
  'leads.updateVerdict': call(
    'Records what became of an enquiry.',
    z.strictObject({
      id: nonEmptyText,
      verdict: leadVerdictInputSchema,
      jobValueCents: nullableCount.exactOptional(),
    }),
    z.object({ receipt: leadReceiptSchema }),
  ),
  'enquiries.summary': call(
    'Counts the enquiries of a period, beside the period before and the same one a year earlier.',
    oneSite.extend({ month, days }),
    enquirySummaryResultSchema,
  ),
};
