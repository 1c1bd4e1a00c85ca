import { expect, test } from 'vitest';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { storeSearch } from './store-search.ts';

test('a page on a subdomain is the site’s own, that of another client a rival’s, and a quoted one is first', async () => {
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
  const quoted = (link: object) => [{ ...link, type: 'featured_snippet', rank_group: 1 }, ...items.slice(1)];
  store('gas', 'fern.example', quoted({ domain: 'www.fern.example', url: 'https://www.fern.example/gas' }));
  store('leaks', 'fern.example', quoted({ domain: 'quoted.example', url: 'https://quoted.example/' }));
  const [drains, gas, leaks, plumber] = listRankObservations(stores.workspace, siteUid).toSorted((a, b) =>
    a.query_text < b.query_text ? -1 : 1,
  );
  expect(plumber).toMatchObject({ rank_pos: 2, aio_cited: 1, matched_url: 'https://book.fern.example/' });
  const beside = (check = plumber) =>
    (JSON.parse(check!.top3_competitors_json) as { domain: string; position: number }[]).map(
      ({ domain, position }) => `${position} ${domain}`,
    );
  expect(beside()).toEqual(['1 rival.example', '3 shop.fern.example', '4 old.example']);
  expect(gas).toMatchObject({ rank_pos: 1, matched_url: 'https://www.fern.example/gas' });
  expect(beside(gas)).toEqual(beside());
  expect(leaks).toMatchObject({ rank_pos: 2 });
  expect(beside(leaks)).toEqual(['1 quoted.example', '1 rival.example', '3 shop.fern.example']);
  expect(drains).toMatchObject({ rank_pos: 4, top3_competitors_json: '[]' });
});
