import { z } from 'zod';
import { enquirySummarySchema, enquiryValueSchema } from '../enquiry-summary.ts';
import { intSchema, leadChannelSchema, leadVerdictSchema } from '../primitives.ts';
import { nullableInt, nullableString } from './building-blocks.ts';

/** An enquiry as it is stored, without the id it has at the service it came from. */
export const leadReceiptSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  received_at: z.string(),
  source_page: nullableString,
  channel: leadChannelSchema,
  utm_source: nullableString,
  utm_campaign: nullableString,
  locality_hint: nullableString,
  lead_reference: nullableString,
  client_verdict: leadVerdictSchema,
  /** In cents of the enquiry's own currency. */
  job_value_cents: nullableInt,
  currency_code: z.string(),
  verdict_updated_at: nullableString,
  /** Whether the enquiry reached the owner, as far as the service it came from reported. */
  forward_outcome: z.enum(['delivered', 'failed', 'not_configured']).nullable(),
  /** Set on an enquiry that is genuine but not yet won or lost. */
  qualified_at: nullableString,
});
export type LeadReceipt = z.infer<typeof leadReceiptSchema>;

export const leadSummarySchema = z.strictObject({
  total: nullableInt,
  won: nullableInt,
  pending: nullableInt,
  lost: nullableInt,
  spam: nullableInt,
  /** Null when the won jobs are not all in one currency. */
  totalWonValueCents: nullableInt,
  currencyCode: z.string(),
  wonValueByCurrency: z.array(enquiryValueSchema),
  enquiries: enquirySummarySchema,
});
export type LeadSummary = z.infer<typeof leadSummarySchema>;

export const leadSyncResultSchema = z.strictObject({
  siteUid: z.string(),
  synced: intSchema,
  wonCount: intSchema,
  pendingCount: intSchema,
  /** Where the next sync goes on. */
  cursor: nullableString,
});
export type LeadSyncResult = z.infer<typeof leadSyncResultSchema>;
