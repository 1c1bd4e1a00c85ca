import {
  claimIntentEntry,
  listMaterialisableEntries,
  type OwedEntryRow,
} from '#engine/storage/spend/intent-entries.ts';
import { getPendingTask } from '#engine/storage/spend/pending-tasks.ts';
import { type CachedAnswer, getCache } from '#engine/storage/spend/provider-cache.ts';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import type { SoldNamespace } from '../paid-services.ts';
import { chargedFor } from '../save-fates.ts';
import { storeAnswer } from './store-answer.ts';
import { storeKeywords } from './store-keywords.ts';
import { storeLinks } from './store-links.ts';
import { storePin } from './store-pin.ts';
import { storeSearch } from './store-search.ts';
import type { TaskContexts } from './task-contexts.ts';

/** A result that was bought, and what is known of whom it is for. */
export interface BoughtResult<Context = object> {
  site: SiteRow;
  cacheKey: string;
  context: Context;
  /** What was noted with the whole request that it belonged to. */
  requestContext: unknown;
  entry: Pick<OwedEntryRow, 'intent_id' | 'entry_index' | 'sample_index'>;
  taskId: string;
  /** As the provider gave it: a list with one page of results, or an empty one. */
  result: unknown;
  collectedAt: string;
  /** When the run that it belongs to was begun, which is the same for all of its results. */
  runAt: string;
  /** 0 for one that an earlier run had bought. */
  costMicros: number;
}

/** Stores what a result says, unless that was done before, and answers how many observations that made. */
type ResultReader<Context> = (
  service: ServiceContext,
  bought: BoughtResult<Context>,
) => number | Promise<number>;

const READERS: { [Sold in SoldNamespace]: ResultReader<TaskContexts[Sold]> } = {
  serp_organic: storeSearch,
  serp_maps: storePin,
  llm_chatgpt: storeAnswer,
  llm_gemini: storeAnswer,
  backlinks_summary: storeLinks,
  kw_overview: storeKeywords,
};

/**
 * Turns the results that have come into observations. Each is stored before it is ticked off, since the two are in
 * different databases: should the service end in between, the next look finds it stored and only ticks it off.
 */
export async function storeResults(service: ServiceContext): Promise<number> {
  const { dfs } = service.stores;
  let stored = 0;
  for (const entry of listMaterialisableEntries(dfs)) {
    // What failed is told of by itself.
    if (getPendingTask(dfs, entry.cache_key, entry.sample_index)?.status !== 'completed') continue;
    if (!isSold(entry.namespace)) continue;
    try {
      stored += await storeResult(service, entry.namespace, entry);
      claimIntentEntry(dfs, entry.intent_id, entry.entry_index);
    } catch (error) {
      // It keeps no other back, and the next look tries it again.
      service.log.error('A paid result could not be stored. It is kept as DataForSEO gave it.', error);
    }
  }
  return stored;
}

function isSold(namespace: string): namespace is SoldNamespace {
  return namespace in READERS;
}

async function storeResult<Sold extends SoldNamespace>(
  service: ServiceContext,
  namespace: Sold,
  entry: OwedEntryRow,
): Promise<number> {
  const bought = boughtResult<TaskContexts[Sold]>(service, entry);
  return bought ? READERS[namespace](service, bought) : 0;
}

/** Null where there is nothing to store, as when its site is gone. */
function boughtResult<Context>({ stores }: Stored, entry: OwedEntryRow): BoughtResult<Context> | null {
  const { dfs, workspace } = stores;
  const task = getPendingTask(dfs, entry.cache_key, entry.sample_index);
  const answer: CachedAnswer | null = getCache(dfs, entry.cache_key, true);
  const site = entry.site_uid === null ? null : getSite(workspace, entry.site_uid);
  if (!task || !answer || !site) return null;
  return {
    site,
    cacheKey: entry.cache_key,
    entry,
    taskId: task.task_id,
    // Noted by the plan of a task of the same kind.
    context: parseJson(entry.context_json) as Context,
    requestContext: parseJson(entry.intent_context_json),
    result: answer.data,
    collectedAt: answer.created_at,
    runAt: entry.intent_created_at,
    costMicros: chargedFor(entry),
  };
}
