import { expect, test } from 'vitest';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { lookCloser } from './look-closer.ts';

test('of many sites, those that were looked at longest ago have their turn first', async () => {
  const { service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const hoursAgo = [7, 7, 5, 7, 7, 7, 9];
  const sites = hoursAgo.map((hours, place) => {
    const siteUid = siteIn(workspace, { slug: `site-${place}` });
    const at = isoUtcNow(new Date(Date.now() - hours * HOUR_MS));
    const url = `https://site-${place}.example/`;
    addSiteCheck(workspace, { siteUid, checkedAt: at, vantage: 'here', outcome: 'ok', finalUrl: url });
    addSiteFetch(workspace, { siteUid, target: 'robots', url: `${url}robots.txt`, fetchedAt: at });
    return getSite(workspace, siteUid)!;
  });
  const due = await lookCloser(sites, { service: service.context, signal: new AbortController().signal });
  expect(due.map(({ slug }) => slug)).toEqual(['site-6', 'site-0', 'site-1', 'site-3', 'site-4']);
});
