import {
  claimIntentEntry,
  listMaterialisableEntries,
  type OwedEntryRow,
} from '#engine/storage/spend/intent-entries.ts';
import { getPendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { type CachedAnswer, getCache } from '#engine/storage/spend/provider-cache.ts';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { ServiceContext } from '../../service-context.ts';
import type { SoldNamespace } from '../paid-services.ts';
import { chargedFor } from '../save-fates.ts';
import { storeKeywords } from './store-keywords.ts';
import { storePin } from './store-pin.ts';
import { storeSearch } from './store-search.ts';

/** A result that was bought, and what is known of whom it is for. */
export interface BoughtResult {
  site: SiteRow;
  cacheKey: string;
  context: unknown;
  /** As the provider gave it: a list with one page of results, or an empty one. */
  result: unknown;
  collectedAt: string;
  /** 0 for one that an earlier run had bought. */
  costMicros: number;
}

/** Stores what a result says, unless that was done before, and answers how many observations that made. */
type ResultReader = (service: ServiceContext, bought: BoughtResult) => number;

const READERS: Record<SoldNamespace, ResultReader> = {
  serp_organic: storeSearch,
  serp_maps: storePin,
  kw_overview: storeKeywords,
};

/**
 * Turns the results that have come into observations. Each is stored before it is ticked off, since the two are in
 * different databases: should the service end in between, the next look finds it stored and only ticks it off.
 */
export function storeResults(service: ServiceContext): number {
  const { dfs } = service.stores;
  let stored = 0;
  for (const entry of listMaterialisableEntries(dfs)) {
    const read = (READERS as Partial<Record<string, ResultReader>>)[entry.namespace];
    if (!read) continue;
    const bought = boughtResult(service, entry);
    if (bought) stored += read(service, bought);
    claimIntentEntry(dfs, entry.intent_id, entry.entry_index);
  }
  return stored;
}

/** Null where there is nothing to store: the task failed, or its site is gone. */
function boughtResult(
  { stores: { dfs, workspace } }: ServiceContext,
  entry: OwedEntryRow,
): BoughtResult | null {
  const isThere = getPendingTask(dfs, entry.cache_key, entry.sample_index)?.status === 'completed';
  const answer: CachedAnswer | null = isThere ? getCache(dfs, entry.cache_key, true) : null;
  const site = entry.site_uid === null ? null : getSite(workspace, entry.site_uid);
  if (!answer || !site) return null;
  return {
    site,
    cacheKey: entry.cache_key,
    context: parseJson(entry.context_json),
    result: answer.data,
    collectedAt: answer.created_at,
    costMicros: chargedFor(entry),
  };
}
