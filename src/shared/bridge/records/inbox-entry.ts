/*
 * Derives the window's inbox schemas from the service's own, so a field not named here keeps the
 * service's rule. Entries and items are reshaped separately, while the tallies are declared from
 * scratch.
 */
import { z } from 'zod';
import {
  inboxEntrySchema as serviceInboxEntrySchema,
  triageItemSchema as serviceTriageItemSchema,
} from '#shared/daemon-registry/outputs/inbox.ts';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { provenanceSchema } from './provenance.ts';

/** The service's entries and items, with whole numbers where they count. */

const { group, proposal, proposals, decision } = serviceInboxEntrySchema.shape;

/**
 * Fields are unwrapped because only the bare object inside can be extended, then wrapped again.
 * Three carry two wrappers and may be absent or null; decision carries one, so its key must be
 * present, if only as null.
 */
export const inboxEntrySchema = serviceInboxEntrySchema.extend({
  group: group.unwrap().unwrap().extend({ pageCount: intSchema }).nullable().exactOptional(),
  proposal: proposal.unwrap().unwrap().extend({ commitCount: intSchema }).nullable().exactOptional(),
  proposals: proposals.unwrap().unwrap().extend({ count: intSchema }).nullable().exactOptional(),
  decision: decision
    .unwrap()
    .extend({ pagesAtDecision: intSchema.exactOptional(), proposalsAtDecision: intSchema.exactOptional() })
    .nullable(),
});
export type InboxEntry = z.infer<typeof inboxEntrySchema>;

export const triageItemSchema = serviceTriageItemSchema
  .omit({ group: true, proposal: true, proposals: true, paused: true })
  .extend({ provenance: provenanceSchema.exactOptional() });
export type TriageItem = z.infer<typeof triageItemSchema>;

/**
 * Nothing ties total to the other three; each number is checked alone.
 */
export const triageCountsSchema = z.object({
  total: intSchema,
  high: intSchema,
  medium: intSchema,
  info: intSchema,
});

export const inboxCountsSchema = z.object({
  open: triageCountsSchema,
  snoozed: intSchema,
  dismissed: intSchema,
});
export type InboxCounts = z.infer<typeof inboxCountsSchema>;
