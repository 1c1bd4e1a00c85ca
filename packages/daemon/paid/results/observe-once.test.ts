import { expect, test } from 'vitest';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { observeOnce } from './observe-once.ts';

test('a result that is stored again in another time zone is still the same one', async () => {
  const stores = await WorkspaceManager.open({ dataDir: temporaryFolder() });
  const site = getSite(stores.workspace, siteIn(stores.workspace))!;
  const store = (timeZone: string, costMicros: number, collectedAt: string) =>
    observeOnce(
      { stores },
      { site: { ...site, time_zone: timeZone }, cacheKey: 'key', costMicros, collectedAt } as never,
      { kind: 'serp_google', queryText: 'plumber', rankPos: 4 },
    );
  expect(store('Australia/Sydney', 600, '2026-12-07T22:30:00Z')).toBe(1);
  expect(store('UTC', 600, '2026-12-07T22:30:00Z')).toBe(0);
  expect(store('UTC', 600, '2026-12-08T22:30:00Z')).toBe(1);
});
