import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import {
  inboxCountsSchema,
  inboxEntrySchema,
  triageItemSchema as serviceTriageItemSchema,
  triageCountsSchema,
  triageSeveritySchema,
} from '#shared/daemon-registry/outputs/inbox.ts';
import { siteHealthSchema } from '#shared/daemon-registry/outputs/site-health.ts';
import { INBOX_VIEWS } from '#shared/inbox/inbox-vocabulary.ts';
import { siteOrAll } from '../building-blocks.ts';
import { call } from '../define.ts';
import { provenanceSchema } from '../records/provenance.ts';

export const triageItemSchema = serviceTriageItemSchema
  .omit({ group: true, proposal: true, proposals: true, paused: true })
  .extend({ provenance: provenanceSchema.exactOptional() });

const viewSchema = z.enum(INBOX_VIEWS);
/** Names an Inbox entry for good. */
const keySchema = z.string().min(1).max(4_096);
const oneKey = z.strictObject({ key: keySchema });
const changedEntry = z.object({ entry: inboxEntrySchema });

export const inboxCalls = {
  'inbox.list': call(
    'Lists the entries of one view of the Inbox, for one site or all, and counts those of every view.',
    siteOrAll.extend({ view: viewSchema.default('open'), limit: z.int().min(1).max(500).exactOptional() }),
    z.object({ view: viewSchema, items: z.array(inboxEntrySchema), counts: inboxCountsSchema }),
  ),
  'inbox.dismiss': call('Dismisses an entry.', oneKey, changedEntry),
  'inbox.snooze': call(
    'Puts an entry off until an instant, or until it gets worse.',
    oneKey.extend({ until: z.string().min(1).max(64) }),
    changedEntry,
  ),
  'inbox.restore': call(
    'Takes back a dismissal or snooze. Restores nothing when the entry was open already.',
    oneKey,
    z.object({ restored: z.boolean(), key: z.string() }),
  ),
  'triage.list': call(
    'Lists what needs attention on every site. The counts leave the filters aside.',
    z.strictObject({
      severity: z.enum(['all', ...triageSeveritySchema.options]).default('all'),
      /** "all" keeps every kind, as does none. */
      kind: optionalString,
    }),
    z.object({ items: z.array(triageItemSchema), counts: triageCountsSchema }),
  ),
  'sites.health': call(
    'Tells whether each site answers and its data keeps coming in.',
    siteOrAll,
    z.object({ sites: z.array(siteHealthSchema), checkedAt: z.string() }),
  ),
};
