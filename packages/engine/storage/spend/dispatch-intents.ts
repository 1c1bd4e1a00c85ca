import { wholeMicros } from '#dfs/micros.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';
import type { EntryOutcome } from './intent-entries.ts';
import { shortNote } from './spend-ledger.ts';

export type DispatchAction = 'serp' | 'maps' | 'llm_visibility' | 'kw' | 'backlinks';

export type DispatchNamespace =
  | 'serp_organic'
  | 'serp_maps'
  | 'llm_chatgpt'
  | 'llm_gemini'
  | 'kw_overview'
  | 'backlinks_summary'
  | 'backlinks_ref_domains';

/** A live request is answered at once and never again; a queued one is posted now and collected later. */
export type DispatchMode = 'live' | 'queued';

/** A live answer that got lost can't be fetched later, so after this its request may be sent again. */
export const LIVE_HOLD_DAYS = 1;

/**
 * - planned: recorded, no money set aside.
 * - reserved: money set aside; the request may have been sent.
 * - dispatched: the request went out, and its entries tell what came back.
 * - released: nothing can have been sent, and nothing was paid.
 * - reconciled: interrupted, and settled once its fate was learnt.
 */
export type IntentState = 'planned' | 'reserved' | 'dispatched' | 'released' | 'reconciled';

export interface DispatchIntentRow {
  intent_id: string;
  job_id: string | null;
  site_uid: string | null;
  action: DispatchAction;
  namespace: DispatchNamespace;
  mode: DispatchMode;
  endpoint: string;
  intent_json: string;
  context_json: string;
  estimated_micros: number;
  ledger_id: number | null;
  state: IntentState;
  /** Null until known, and for a charge held at its estimate. */
  actual_micros: number | null;
  note: string | null;
  created_at: string;
  updated_at: string;
}

/** One paid request. Whatever else the caller puts in it is stored with it. */
export interface DispatchIntent extends Optional<{ note: string | null }> {
  intentId: string;
  siteUid: string | null;
  namespace: DispatchNamespace;
  mode: DispatchMode;
  endpoint: string;
  estimatedMicros: number;
  entries: { cacheKey: string; sampleIndex: number; estimatedMicros: number }[];
}

export interface DispatchIntentInput extends Optional<{ jobId: string | null; context: object }> {
  intent: DispatchIntent;
  action: DispatchAction;
  /** What turns each entry's result into observations later, beside the context they share. */
  entryContexts: (object | null)[];
}

/** An intent whose money may still be settled by the collection of waiting results. */
export const OPEN_INTENT = `(
  intent.state IN ('planned', 'reserved')
  OR intent.state = 'dispatched' AND EXISTS (
    SELECT 1 FROM dfs_intent_entries AS entry
    WHERE entry.intent_id = intent.intent_id AND (entry.outcome IS NULL OR entry.outcome = 'ambiguous')
  )
)`;

/** Journals a paid request before any money is set aside for it or anything is sent. */
export function recordDispatchIntent(spend: DfsStore, input: DispatchIntentInput): DispatchIntentRow {
  const { intent, action, jobId = null, context = {}, entryContexts } = input;
  if (entryContexts.length !== intent.entries.length) {
    throw new AppError('internal', 'Every dispatch intent entry needs its own context.');
  }
  const { intentId } = intent;
  return writeTx(spend.db, () => {
    const row = get<DispatchIntentRow>(
      spend.db,
      `INSERT INTO dfs_dispatch_intents
         (intent_id, job_id, site_uid, action, namespace, mode, endpoint, intent_json, context_json,
          estimated_micros, state, note, created_at, updated_at)
       VALUES (:intentId, :jobId, :siteUid, :action, :namespace, :mode, :endpoint, :intentJson, :contextJson,
          :estimatedMicros, 'planned', :note, :now, :now)
       RETURNING *`,
      {
        intentId,
        jobId,
        siteUid: intent.siteUid,
        action,
        namespace: intent.namespace,
        mode: intent.mode,
        endpoint: intent.endpoint,
        intentJson: JSON.stringify(intent),
        contextJson: JSON.stringify(context),
        estimatedMicros: wholeMicros(intent.estimatedMicros),
        note: intent.note ?? null,
        now: isoUtcNow(),
      },
    )!;
    intent.entries.forEach(({ cacheKey, sampleIndex, estimatedMicros }, entryIndex) => {
      run(
        spend.db,
        `INSERT INTO dfs_intent_entries
           (intent_id, entry_index, cache_key, sample_index, estimated_micros, context_json)
         VALUES (:intentId, :entryIndex, :cacheKey, :sampleIndex, :estimatedMicros, :contextJson)`,
        {
          intentId,
          entryIndex,
          cacheKey,
          sampleIndex,
          estimatedMicros: wholeMicros(estimatedMicros),
          contextJson: JSON.stringify(entryContexts[entryIndex] ?? {}),
        },
      );
    });
    return row;
  });
}

export function getDispatchIntent(spend: DfsStore, intentId: string): DispatchIntentRow | null {
  return get(spend.db, 'SELECT * FROM dfs_dispatch_intents WHERE intent_id = :intentId', { intentId });
}

/** The intents whose fate isn't settled, oldest first. */
export function listOpenDispatchIntents(spend: DfsStore): DispatchIntentRow[] {
  return all(
    spend.db,
    `SELECT * FROM dfs_dispatch_intents AS intent WHERE ${OPEN_INTENT} ORDER BY created_at`,
  );
}

/**
 * Records that the request leaves now, and whose account at the provider pays for it. It may have waited long behind
 * others of its run, and only that account can tell later what became of it.
 */
export function markIntentSent(spend: DfsStore, intentId: string, account: string): void {
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_dispatch_intents
       SET context_json = json_set(context_json, '$.account', :account), updated_at = :now
       WHERE intent_id = :intentId`,
      { intentId, account, now: isoUtcNow() },
    ),
  );
}

/** Records that the request went out and that an answer, or a failure on the way, came back. */
export function markIntentDispatched(
  spend: DfsStore,
  intentId: string,
  update: { actualMicros: number | null; entryOutcomes: (EntryOutcome | null)[] } & Optional<{
    note: string | null;
  }>,
): void {
  const charge = update.actualMicros === null ? null : wholeMicros(update.actualMicros);
  writeTx(spend.db, () => {
    run(
      spend.db,
      `UPDATE dfs_dispatch_intents
       SET state = 'dispatched', actual_micros = :charge, note = coalesce(:note, note), updated_at = :now
       WHERE intent_id = :intentId`,
      { intentId, charge, note: update.note ?? null, now: isoUtcNow() },
    );
    update.entryOutcomes.forEach((outcome, entryIndex) => {
      run(
        spend.db,
        `UPDATE dfs_intent_entries SET outcome = :outcome
         WHERE intent_id = :intentId AND entry_index = :entryIndex`,
        { intentId, entryIndex, outcome },
      );
    });
  });
}

/** Closes an intent for which nothing can have been sent. Its money is free again unless a charge is known. */
export function releaseDispatchIntent(spend: DfsStore, intentId: string, note: string): void {
  const reason = { intentId, note: shortNote(note) };
  writeTx(spend.db, () => {
    run(
      spend.db,
      `UPDATE dfs_spend_ledger SET status = 'error', actual_micros = 0, note = :note
       WHERE id = (SELECT ledger_id FROM dfs_dispatch_intents WHERE intent_id = :intentId)
         AND status IN ('reserved', 'ambiguous')`,
      reason,
    );
    run(
      spend.db,
      `UPDATE dfs_dispatch_intents SET state = 'released', actual_micros = 0, note = :note, updated_at = :now
       WHERE intent_id = :intentId`,
      { ...reason, now: isoUtcNow() },
    );
    run(
      spend.db,
      `UPDATE dfs_intent_entries SET outcome = 'released'
       WHERE intent_id = :intentId AND (outcome IS NULL OR outcome = 'ambiguous')`,
      { intentId },
    );
  });
}

/**
 * Closes an interrupted intent at what the provider charged for the entries it accepted, or, where that can't be
 * told, holds its money at the estimate as a possible charge.
 */
export function settleReconciledIntent(
  spend: DfsStore,
  intentId: string,
  acceptedMicros: number,
  note: string,
  { keepLedgerEstimate = false } = {},
): void {
  const charge = wholeMicros(acceptedMicros);
  const reason = { intentId, note: shortNote(note) };
  writeTx(spend.db, () => {
    run(
      spend.db,
      `UPDATE dfs_spend_ledger
       SET status = :status, actual_micros = coalesce(:charge, estimated_micros), note = :note
       WHERE id = (SELECT ledger_id FROM dfs_dispatch_intents WHERE intent_id = :intentId)
         AND status IN ('reserved', 'ambiguous')`,
      {
        ...reason,
        status: keepLedgerEstimate ? 'ambiguous' : charge > 0 ? 'settled' : 'error',
        charge: keepLedgerEstimate ? null : charge,
      },
    );
    run(
      spend.db,
      `UPDATE dfs_dispatch_intents
       SET state = 'reconciled', actual_micros = :charge, note = :note, updated_at = :now
       WHERE intent_id = :intentId`,
      { ...reason, charge: keepLedgerEstimate ? null : charge, now: isoUtcNow() },
    );
  });
}
