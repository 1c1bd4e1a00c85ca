import { z } from 'zod';
import { INBOX_VIEWS } from '../../inbox/inbox-vocabulary.ts';
import { optionalCount, optionalString } from './building-blocks.ts';

/** Names an Inbox entry for good, or is the short form of such a name that the command line shows. */
export const inboxKeySchema = z.string().min(1).max(4_096);

export const inboxInputSchemas = {
  'triage.list': z.strictObject({ limit: optionalCount, siteUid: optionalString }).optional(),
  'inbox.list': z
    .strictObject({
      view: z.enum(INBOX_VIEWS).exactOptional(),
      siteUid: optionalString,
      limit: optionalCount,
    })
    .optional(),
  'inbox.dismiss': z.strictObject({ key: inboxKeySchema }),
  'inbox.snooze': z.strictObject({ key: inboxKeySchema, until: z.string().min(1).max(64) }),
  'inbox.restore': z.strictObject({ key: inboxKeySchema }),
};
