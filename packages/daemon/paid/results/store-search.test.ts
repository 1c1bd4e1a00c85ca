import { expect, test } from 'vitest';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { storeSearch } from './store-search.ts';

test('a page on a subdomain of the site is found as its own, and that of another client stands beside it', async () => {
  const stores = await WorkspaceManager.open({ dataDir: temporaryFolder() });
  const siteUid = siteIn(stores.workspace, { url: 'https://www.fern.example/' });
  siteIn(stores.workspace, { url: 'https://shop.fern.example/' });
  const domains = ['rival.example', 'book.fern.example', 'shop.fern.example', 'old.example'];
  const links = domains.map((domain) => ({ domain, url: `https://${domain}/` }));
  const items = [
    { type: 'ai_overview', references: links.slice(0, 2) },
    ...links.map((link, at) => ({ ...link, type: 'organic', rank_group: at + 1 })),
  ];
  const store = (keyword: string, targetDomain: string, shown: object[]) =>
    storeSearch({ stores }, {
      ...{ site: getSite(stores.workspace, siteUid)!, cacheKey: keyword, costMicros: 600 },
      ...{ collectedAt: '2026-12-07T22:30:00Z', result: [{ items: shown }] },
      context: { keyword, targetDomain, targetId: null, locationName: null, loadAio: true },
    } as never);
  store('plumber', 'fern.example', items);
  // Asked for before the site got its present domain.
  store('drains', 'old.example', items.slice(-1));
  const [drains, plumber] = listRankObservations(stores.workspace, siteUid).toSorted((a, b) =>
    a.query_text < b.query_text ? -1 : 1,
  );
  expect(plumber).toMatchObject({ rank_pos: 2, aio_cited: 1, matched_url: 'https://book.fern.example/' });
  const beside = JSON.parse(plumber!.top3_competitors_json) as { domain: string }[];
  expect(beside.map(({ domain }) => domain)).toEqual(['rival.example', 'shop.fern.example', 'old.example']);
  expect(drains).toMatchObject({ rank_pos: 4, top3_competitors_json: '[]' });
});
