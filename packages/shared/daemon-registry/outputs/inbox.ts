import { z } from 'zod';
import {
  INBOX_SETTINGS_TABS,
  INBOX_SITE_LENSES,
  PRIORITIES,
  WORKSPACE_SCREENS,
} from '../../inbox/inbox-vocabulary.ts';
import { TRIAGE_KINDS } from '../../triage-kinds.ts';
import { intSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

export const triageSeveritySchema = z.enum(PRIORITIES);
export type TriageSeverity = z.infer<typeof triageSeveritySchema>;

/** Something to look at, on one site or in the whole workspace. */
export const triageItemSchema = z.object({
  id: z.string(),
  severity: triageSeveritySchema,
  kind: z.enum(TRIAGE_KINDS),
  /** Null, like slug and name, for what concerns the whole workspace. */
  site_uid: nullableString,
  site_slug: nullableString,
  site_name: nullableString,
  title: z.string(),
  detail: z.string(),
  due_date: nullableString,
  action_label: z.string(),
  occurrence: nullableString.exactOptional(),
  focus: nullableString.exactOptional(),
  /** The pages that share one finding. */
  group: z
    .object({
      rule: z.string(),
      meaning: z.string(),
      pageCount: intSchema,
      pages: z.array(z.object({ url: z.string(), severity: triageSeveritySchema, note: nullableString })),
    })
    .nullable()
    .exactOptional(),
  /** A release that the site's git history suggests. */
  proposal: z
    .object({ releaseDate: z.string(), tagName: nullableString, commitCount: intSchema })
    .nullable()
    .exactOptional(),
  proposals: z
    .object({ count: intSchema, keys: z.array(z.string()) })
    .nullable()
    .exactOptional(),
  /** Google has paused the collection. */
  paused: z
    .object({ reason: z.enum(['daily_quota', 'rate']), resumeAfter: z.string() })
    .nullable()
    .exactOptional(),
});
export type TriageItem = z.infer<typeof triageItemSchema>;

export const triageCountsSchema = z.object({
  high: intSchema,
  medium: intSchema,
  info: intSchema,
  total: intSchema,
});

/** A place in the window. Its focus, spelt as `inboxFocus` spells it, names one record there. */
export const inboxTargetSchema = z.discriminatedUnion('view', [
  z.object({
    view: z.literal('site'),
    siteUid: z.string(),
    lens: z.enum(INBOX_SITE_LENSES),
    focus: nullableString,
  }),
  z.object({
    view: z.literal('settings'),
    tab: z.enum(INBOX_SETTINGS_TABS),
    siteUid: nullableString,
    focus: nullableString,
  }),
  z.object({ view: z.enum(WORKSPACE_SCREENS), focus: nullableString }),
]);
export type InboxTarget = z.infer<typeof inboxTargetSchema>;

/** A triage item with its place in the Inbox and what the owner decided about it. */
export const inboxEntrySchema = triageItemSchema.extend({
  /** Names the entry for good: decisions are stored under it. */
  key: z.string(),
  /** The short form of the key, for people to type. */
  ref: z.string(),
  label: z.string(),
  meaning: z.string(),
  action: z.object({
    label: z.string(),
    target: inboxTargetSchema,
    command: z.enum(['collect_pending', 'answer_question']).nullable(),
  }),
  dataStopped: z.boolean(),
  canDismiss: z.boolean(),
  /** Stays on an entry that is open again because its decision has lapsed; null when there was none. */
  decision: z
    .object({
      state: z.enum(['dismissed', 'snoozed']),
      until: nullableString,
      decidedAt: z.string(),
      severityAtDecision: triageSeveritySchema,
      lapsed: z.enum(['worse', 'snooze_ended']).nullable(),
      pagesAtDecision: intSchema.exactOptional(),
      proposalsAtDecision: intSchema.exactOptional(),
    })
    .nullable(),
});
export type InboxEntry = z.infer<typeof inboxEntrySchema>;

export const inboxCountsSchema = z.object({
  open: triageCountsSchema,
  snoozed: intSchema,
  dismissed: intSchema,
});
export type InboxCounts = z.infer<typeof inboxCountsSchema>;
