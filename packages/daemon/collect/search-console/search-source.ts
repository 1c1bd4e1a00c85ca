import { activateSource, markBackfillComplete } from '#engine/storage/warehouse/sources.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

export interface PropertyInUse {
  siteUid: string;
  property: string;
  at: string;
}

export interface CompleteHistory {
  sourceId: number;
  at: string;
}

/** Has a site's figures come from a property from now on. Answers the source under which they are kept. */
export function useSearchProperty({ gsc }: TaskStores, { siteUid, property, at }: PropertyInUse): number {
  return activateSource(gsc, siteUid, property, at).source!.source_id;
}

export function markHistoryComplete({ gsc }: TaskStores, { sourceId, at }: CompleteHistory): void {
  markBackfillComplete(gsc, sourceId, at);
}
