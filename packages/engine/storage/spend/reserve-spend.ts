import { safeMicros, wholeMicros } from '#dfs/micros.ts';
import { AppError, SpendCapError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow, utcDay, utcMonth } from '#shared/stored-time.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';
import { spentUnderDailyCap, spentUnderSiteCap } from './spend-sums.ts';

export const DEFAULT_DAILY_CAP_MICROS = 1_000_000;
export const DEFAULT_RUN_CAP_MICROS = 500_000;

export interface SpendRequest
  extends Optional<{
    /** For the whole workspace and one UTC day. */
    dailyCapMicros: number | null;
    /** For one background job, which tells itself what it has spent so far. */
    runCapMicros: number | null;
    runSpentMicros: number | null;
    siteUid: string | null;
    /** For the site and one UTC month; without it the site has no cap of its own. */
    monthlySiteCapMicros: number | null;
    cacheKey: string | null;
    note: string | null;
    /** The planned dispatch intent that this money is for. */
    intentId: string;
  }> {
  estimatedMicros: number;
  command: string;
  endpoint: string;
}

interface Refusal {
  note: string;
  error: SpendCapError;
}

/**
 * The one gate in front of every paid request: sets money aside and answers the ledger row that holds it, or
 * records the refusal and throws a `SpendCapError`. The caps are tested and the money is set aside under the
 * database's write lock, so that requests made at once can't pass a cap together.
 */
export function reserveSpend(spend: DfsStore, request: SpendRequest): number {
  const checked = checkedRequest(request);
  const now = new Date();
  const outcome = writeTx(spend.db, () => {
    const refusal = refusalByCaps(spend, checked, now);
    const { id } = get<{ id: number }>(
      spend.db,
      `INSERT INTO dfs_spend_ledger
         (ts_utc, day_utc, month_utc, site_uid, command, endpoint, cache_key, estimated_micros, status, note)
       VALUES (:now, :day, :month, :siteUid, :command, :endpoint, :cacheKey, :estimatedMicros, :status, :note)
       RETURNING id`,
      {
        now: isoUtcNow(now),
        day: utcDay(now),
        month: utcMonth(now),
        siteUid: checked.siteUid,
        command: request.command,
        endpoint: request.endpoint,
        cacheKey: request.cacheKey ?? null,
        estimatedMicros: checked.estimatedMicros,
        status: refusal ? 'refused' : 'reserved',
        note: refusal ? refusal.note : (request.note ?? null),
      },
    )!;
    if (refusal) return refusal.error;
    if (request.intentId !== undefined) reserveIntent(spend, request.intentId, id, now);
    return id;
  });
  // Thrown only now, so that the refused row is kept.
  if (outcome instanceof SpendCapError) throw outcome;
  return outcome;
}

function checkedRequest(request: SpendRequest) {
  const { monthlySiteCapMicros } = request;
  return {
    endpoint: request.endpoint,
    siteUid: request.siteUid || null,
    estimatedMicros: wholeMicros(request.estimatedMicros),
    dailyCapMicros: safeMicros(request.dailyCapMicros ?? DEFAULT_DAILY_CAP_MICROS),
    runCapMicros: safeMicros(request.runCapMicros ?? DEFAULT_RUN_CAP_MICROS),
    runSpentMicros: wholeMicros(request.runSpentMicros ?? 0),
    monthlySiteCapMicros: monthlySiteCapMicros == null ? null : safeMicros(monthlySiteCapMicros),
  };
}

/** The first cap that the request would go over: the day's, the run's, then the site's. */
function refusalByCaps(
  spend: DfsStore,
  request: ReturnType<typeof checkedRequest>,
  now: Date,
): Refusal | null {
  const { endpoint, siteUid, estimatedMicros } = request;
  const { dailyCapMicros, runCapMicros, runSpentMicros, monthlySiteCapMicros } = request;

  const todayUsedMicros = spentUnderDailyCap(spend, now);
  if (todayUsedMicros + estimatedMicros > dailyCapMicros) {
    return {
      note: `daily cap ${dailyCapMicros} micros exceeded (used ${todayUsedMicros})`,
      error: new SpendCapError(
        `Refused ${endpoint}: daily spend ${todayUsedMicros} + est ${estimatedMicros} micros exceeds daily cap ` +
          `${dailyCapMicros} micros.`,
        { todayUsedMicros, estimatedMicros, dailyCapMicros },
      ),
    };
  }

  if (runSpentMicros + estimatedMicros > runCapMicros) {
    return {
      note: `run cap ${runCapMicros} micros exceeded (run used ${runSpentMicros})`,
      error: new SpendCapError(
        `Refused ${endpoint}: run spend ${runSpentMicros} + est ${estimatedMicros} micros exceeds run cap ` +
          `${runCapMicros} micros.`,
        { runSpentMicros, estimatedMicros, runCapMicros },
      ),
    };
  }

  if (siteUid === null || monthlySiteCapMicros === null) return null;
  const siteMonthUsedMicros = spentUnderSiteCap(spend, siteUid, now);
  if (siteMonthUsedMicros + estimatedMicros <= monthlySiteCapMicros) return null;
  return {
    note: `monthly site cap ${monthlySiteCapMicros} micros exceeded (used ${siteMonthUsedMicros})`,
    error: new SpendCapError(
      `Refused ${endpoint}: site monthly spend ${siteMonthUsedMicros} + est ${estimatedMicros} micros exceeds site ` +
        `cap ${monthlySiteCapMicros} micros.`,
      { siteMonthUsedMicros, estimatedMicros, monthlySiteCapMicros },
    ),
  };
}

function reserveIntent(spend: DfsStore, intentId: string, ledgerId: number, now: Date): void {
  const changed = run(
    spend.db,
    `UPDATE dfs_dispatch_intents SET ledger_id = :ledgerId, state = 'reserved', updated_at = :now
     WHERE intent_id = :intentId AND state = 'planned'`,
    { intentId, ledgerId, now: isoUtcNow(now) },
  );
  if (changed === 0) {
    throw new AppError(
      'internal',
      `Dispatch intent ${intentId} is not recorded as planned; nothing was reserved.`,
    );
  }
}
