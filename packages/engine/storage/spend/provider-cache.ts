/*
 * Keeps provider answers as JSON text under a cache key, together with their cost and expiry.
 * setCache replaces what the key held, getCache serves it until the expiry, and pruneExpiredCache
 * deletes it afterwards. Reading and pruning split at the same instant: an answer is served while
 * its expiry is later than now, and can be deleted from that second on.
 */
import { expiryAfter } from '#dfs/expiry.ts';
import { wholeMicros } from '#dfs/micros.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';

export interface CachedAnswer {
  data: unknown;
  created_at: string;
  expires_at: string;
  cost_micros: number;
}

export interface AnswerToCache {
  cacheKey: string;
  namespace: string;
  endpoint: string;
  /** The request's parameters, as JSON text. */
  paramsJson: string;
  responseData: unknown;
  costMicros: number;
  ttlDays: number;
}

/** The answer already paid for, or null where there is none that still holds. */
export function getCache(spend: DfsStore, cacheKey: string, allowExpired = false): CachedAnswer | null {
  // The flag reaches SQL as 1 or 0; with 1 the expiry isn't looked at, so an expired answer is
  // found until it is pruned.
  const row = get<Omit<CachedAnswer, 'data'> & { response_json: string }>(
    spend.db,
    `SELECT response_json, created_at, expires_at, cost_micros FROM dfs_cache
     WHERE cache_key = :cacheKey AND (:allowExpired OR expires_at > :now)`,
    { cacheKey, allowExpired: Number(allowExpired), now: isoUtcNow(spend.nowFn()) },
  );
  if (!row) return null;
  const { response_json, ...rest } = row;
  // A cached JSON null comes back as an object whose data is null, which callers can tell from a
  // miss.
  return { data: JSON.parse(response_json), ...rest };
}

export function setCache(spend: DfsStore, answer: AnswerToCache): void {
  // Read once, so that creation and expiry are counted from the same instant.
  const now = spend.nowFn();
  writeTx(spend.db, () =>
    run(
      spend.db,
      `INSERT OR REPLACE INTO dfs_cache
         (cache_key, namespace, endpoint, params_json, response_json, cost_micros, created_at, expires_at)
       VALUES (:cacheKey, :namespace, :endpoint, :paramsJson, :responseJson, :costMicros, :createdAt, :expiresAt)`,
      {
        cacheKey: answer.cacheKey,
        namespace: answer.namespace,
        endpoint: answer.endpoint,
        paramsJson: answer.paramsJson,
        responseJson: JSON.stringify(answer.responseData),
        costMicros: wholeMicros(answer.costMicros),
        createdAt: isoUtcNow(now),
        expiresAt: expiryAfter(now, answer.ttlDays),
      },
    ),
  );
}

/** Deletes the answers that have expired by an instant, and tells how many. */
export function pruneExpiredCache(spend: DfsStore, now: string = isoUtcNow()): number {
  return writeTx(spend.db, () => run(spend.db, 'DELETE FROM dfs_cache WHERE expires_at <= :now', { now }));
}
