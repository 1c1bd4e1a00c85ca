/*
 * Carries out what the owner decides about an Inbox entry: dismiss, snooze or restore. The first
 * two find the entry in a fresh reading of the Inbox, check it against the limits of its kind,
 * save a decision and answer with the entry as it now stands. Restoring starts from the saved
 * decisions instead, so it also works for an entry that is gone. Each accepts a whole key or its
 * short reference.
 */
import {
  deleteInboxDecision,
  listInboxDecisions,
  saveInboxDecision,
} from '#engine/storage/workspace/inbox-decisions.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { DAY_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { dismissRefusal, snoozeLimit } from '#shared/inbox/decision-limits.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { decisionOn } from '../conditions/decisions.ts';
import type { ServiceContext } from '../service-context.ts';
import { inboxEntry, refOf } from './inbox-entry.ts';
import { withPages } from './list-inbox.ts';
import { type InboxItem, readInbox } from './read-inbox.ts';

/** Takes an entry out of the Inbox until it gets worse or happens again. */
export async function dismissEntry(
  service: ServiceContext,
  key: string,
): Promise<DaemonOutput<'inbox.dismiss'>> {
  const item = await findItem(service, key);
  const { label, dataStopped } = INBOX_KINDS[item.condition.kind];
  // Kinds that mean data has stopped can't be dismissed for good, only snoozed. The check comes
  // before anything is saved.
  if (dataStopped) {
    throw new AppError(
      'conflict',
      dismissRefusal(label),
      { reason: 'data_stopped', key: item.condition.id },
      `Snooze it, for ${snoozeLimit(true)} days at most.`,
    );
  }
  // Null as the end makes this a dismissal, where a snooze hands over a time.
  return { entry: await decide(service, item, null) };
}

/** Takes an entry out of the Inbox for some time, which is shortened to the longest that it may stay out. */
export async function snoozeEntry(
  service: ServiceContext,
  key: string,
  until: string,
): Promise<DaemonOutput<'inbox.snooze'>> {
  const now = Date.now();
  const end = Date.parse(until);
  // Written as a negation so that a date that can't be parsed is refused too, since NaN is greater
  // than nothing.
  if (!(end > now)) {
    throw new AppError('invalid_input', 'A snooze has to end in the future.', { field: 'until' });
  }
  const item = await findItem(service, key);
  const { dataStopped } = INBOX_KINDS[item.condition.kind];
  // The limit counts from now and depends on the kind. If it were 7 days, a snooze asked for 30
  // would end after 7, without an error.
  const longest = now + snoozeLimit(dataStopped) * DAY_MS;
  return { entry: await decide(service, item, isoUtcNow(new Date(Math.min(end, longest)))) };
}

/** Undoes either. Nothing was undone when the entry is open, be it that its decision had lapsed. */
export async function restoreEntry(
  service: ServiceContext,
  key: string,
): Promise<DaemonOutput<'inbox.restore'>> {
  const { workspace } = service.stores;
  const rows = [...listInboxDecisions(workspace).values()];
  // A whole key wins over a short reference, which could fit several decisions and then raises a
  // conflict.
  const row =
    rows.find(({ entry_key }) => entry_key === key) ?? only(rows, ({ entry_key }) => entry_key, key);
  if (!row) return { restored: false, key };
  // The Inbox has to be read before the decision is deleted, or it could no longer tell whether
  // that was still in force.
  const items = await readInbox(service);
  const item = items.find(({ condition }) => condition.id === row.entry_key);
  const wasPutAside = item === undefined || item.decision?.lapsed === null;
  // The deletion stands first so that it runs in either case. A lapsed decision is removed as
  // well, but the answer is then false, as its entry was open already.
  return { restored: deleteInboxDecision(workspace, row) && wasPutAside, key: row.entry_key };
}

async function findItem(service: ServiceContext, key: string): Promise<InboxItem> {
  const items = await readInbox(service);
  const keyOf = ({ condition }: InboxItem) => condition.id;
  const item = items.find((each) => keyOf(each) === key) ?? only(items, keyOf, key);
  if (item) return item;
  throw new AppError(
    'not_found',
    'This is no longer in the Inbox.',
    { key },
    'Refresh the Inbox: what it was about may have been put right.',
  );
}

/** The one that a short reference names. */
function only<Each>(all: readonly Each[], keyOf: (each: Each) => string, ref: string): Each | undefined {
  const named = all.filter((each) => refOf(keyOf(each)) === ref);
  // None gives undefined, which each caller handles in its own way. Two or more are refused with
  // their whole keys, as acting on either would be a guess.
  if (named.length < 2) return named[0];
  const keys = named.map(keyOf);
  throw new AppError('conflict', `“${ref}” names ${keys.length} entries.`, { keys }, 'Use the whole key.');
}

async function decide(
  service: ServiceContext,
  item: InboxItem,
  snoozedUntil: string | null,
): Promise<InboxEntry> {
  const { stores } = service;
  const now = new Date();
  const row = saveInboxDecision(stores.workspace, item.condition, snoozedUntil, isoUtcNow(now));
  // The decision is worked out from the saved row at the same moment, which spares reading the
  // whole Inbox again.
  const decision = decisionOn(item.condition, row, now);
  const [described] = await withPages(service, [{ ...item, decision }]);
  return inboxEntry(described!);
}
