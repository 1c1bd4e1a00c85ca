import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { type DispatchIntent, recordDispatchIntent } from '#engine/storage/spend/dispatch-intents.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** An empty spend database in a new file that goes when the test ends. */
export function spendStore(): DfsStore {
  const store = new DfsStore(join(temporaryFolder(), 'dfs.db'));
  onTestFinished(() => store.close());
  return store;
}

/** Records a plain intent with one entry for each cache key. */
export function planIntent(
  spend: DfsStore,
  intentId: string,
  { cacheKeys = ['key'], ...differing }: Partial<DispatchIntent> & { cacheKeys?: string[] } = {},
): void {
  const intent: DispatchIntent = {
    intentId,
    siteUid: 'site-1',
    namespace: 'serp_organic',
    mode: 'queued',
    endpoint: '/v3/serp',
    estimatedMicros: 1000,
    entries: cacheKeys.map((cacheKey) => ({ cacheKey, sampleIndex: 1, estimatedMicros: 500 })),
    ...differing,
  };
  const entryContexts = cacheKeys.map((query) => ({ query }));
  recordDispatchIntent(spend, { intent, action: 'serp', entryContexts });
}
