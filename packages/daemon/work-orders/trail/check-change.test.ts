/*
 * Runs orders from the crawl through hand-in and merge to live checks, against a made-up site
 * whose pages can be swapped between requests. They hold that an order is told as unchanged once,
 * only after its merge, and only if all its pages still say what they said before. Each test
 * builds its own world, and the order of steps matters, as each look at a page can use up the one
 * telling.
 */
import { expect, test } from 'vitest';
import type { WorkOrderKind } from '#engine/storage/workspace/work-orders.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const HOST = 'tidewell.example';
/**
 * The trail shows this text, while the result of the check itself carries the name
 * 'changePresent'.
 */
const MESSAGE = 'The page is as it was before the work. See that the change is live, then check again.';

/** A crawled site without a code folder, whose pages can be changed. */
async function crawledSite() {
  const world = await startWorld({ dueTasks: [] });
  const pageOf = (name: string) => `<title>${name}</title><nav></nav><h1>${name}</h1>
<p>${'We mend taps and drains all over town. '.repeat(5)}</p><a href="tel:0893351234">Call</a>`;
  const standing: Record<string, string> = {
    '/': '<a href="/prices">Prices</a><a href="/hours">Hours</a>',
    '/prices': pageOf('Prices'),
    '/hours': pageOf('Hours'),
  };
  // The copy is what the site serves. The tests change it and restore it from the untouched texts
  // in standing.
  const pages = { ...standing };
  world.internet.host(HOST, ({ url }) => {
    // The page is looked up at each request, so a change shows at the next check and a deleted
    // entry answers with 404.
    const page = pages[new URL(url).pathname];
    return new Response(page, {
      status: page === undefined ? 404 : 200,
      headers: { 'content-type': 'text/html' },
    });
  });
  const siteUid = siteIn(world.service.context.stores.workspace, { url: `https://${HOST}` });
  await world.call('crawl.run', { siteUid, async: false });
  await world.clock.advance(1000);
  const order = async (targetUrls: string[], kind: WorkOrderKind = 'page_refresh') => {
    const asked = { siteUid, kind, title: 'New prices', targetUrls };
    return (await world.call('workOrders.create', asked)).workOrder.id;
  };
  return {
    ...{ world, siteUid, standing, pages, order },
    handIn: (id: string) => world.call('workOrders.submit', { id, summary: 'Wrote it.', async: false }),
    async isTold(workOrderId: string, url = '/prices') {
      const look = { siteUid, workOrderId, url, scheduleUrlInspection72h: false };
      const { passed, checks } = await world.call('canary.verify', look);
      const isTold = checks.some(({ name }) => name === 'changePresent');
      // A check that tells of no change must not pass as a whole, whatever else it found.
      expect(passed && isTold).toBe(false);
      return isTold;
    },
  };
}

// Two targets are needed here, since one changed page has to be enough to keep the order from
// being told.
test('the first live check after the merge tells that no page of an order has changed, and the next passes', async () => {
  const { world, siteUid, standing, pages, order, handIn, isTold } = await crawledSite();
  const { ask } = await askBridge(world);
  const id = await order(['/prices', '/hours']);
  // Drops the requests of the crawl, so that only those of the hand-in are counted.
  world.internet.asked.length = 0;
  await handIn(id);
  // The paths are sorted before they are compared, so the order of the requests doesn't matter.
  const asked = world.internet.asked.map(({ url }) => new URL(url).pathname);
  // The claims of a text are held against its pages by a request of their own.
  expect(asked.sort().join(' ')).toBe('/hours /hours /prices /prices /robots.txt /robots.txt');
  // Before the merge, that is as it should be, and is still to be told afterwards.
  expect([await isTold(id), await isTold(id)]).toEqual([false, false]);
  // The second hand-in makes a newer result, and the latest result is the one that counts after
  // the merge.
  await ask('workOrders.releaseLease', { id });
  await handIn(id);
  expect(await isTold(id)).toBe(false);

  const { workOrder } = await ask('workOrders.markMerged', { id });
  const trail = async () => (await ask('site.verificationTrail', { siteUid })).orders[0]!;
  const releaseId = (await trail()).release!.id;
  const deployment = { releaseId, commitSha: workOrder.commit_sha, date: '2026-12-05' };
  // Live checks count for the trail only if they were recorded after the deployment, so this has
  // to come before the looks below.
  await ask('workOrders.confirmDeployment', { siteUid, workOrderId: id, ...deployment });
  // Only /hours differs now. That ends the comparison without using up the one telling, which is
  // why it can still come further down.
  pages['/hours'] += 'Open on Sundays.';
  expect([await isTold(id, '/'), await isTold(id)]).toEqual([false, false]);
  // The host puts last night's copy back.
  Object.assign(pages, standing);
  // With both pages back to their old text the order is told, and the failure is recorded for
  // /hours, the page that was looked at.
  expect(await isTold(id, '/hours')).toBe(true);
  // The pass of /prices stems from the look before the old copy came back. One failed page is
  // enough for the stage 'failed', though the status stays 'merged'.
  expect(await trail()).toMatchObject({
    ...{ status: 'merged', stage: 'failed' },
    live: [{ state: 'passed' }, { state: 'failed', failedChecks: expect.arrayContaining([MESSAGE]) }],
  });
  // The old texts were forgotten when the order was told, so the same unchanged pages raise
  // nothing more.
  expect([await isTold(id), await isTold(id, '/hours')]).toEqual([false, false]);
});

// Each row sets what /prices says at hand-in, the targets and the kind, and whether the order is
// then told as unchanged.
test('nothing is held against an order of whose pages it isn’t known how they were before the work', async () => {
  const { world, standing, pages, order, handIn, isTold } = await crawledSite();
  const merge = (id: string) => world.call('workOrders.markMerged', { id });
  const changed = (from: string, to: string) => standing['/prices']!.replace(from, to);
  for (const [what, atHandIn, targets, kind, expected] of [
    ['a page as the crawl read it', standing['/prices'], ['/prices'], 'page_refresh', true],
    [
      'one with the marks of a campaign',
      standing['/prices'],
      ['/prices?utm_source=mail'],
      'page_refresh',
      true,
    ],
    ['a text that was live already', changed('taps', 'pipes'), ['/prices'], 'page_refresh', false],
    ['a title that was live already', changed('<title>', '<title>New '), ['/prices'], 'page_refresh', false],
    ['a page that no crawl has read', standing['/prices'], ['/prices', '/new'], 'page_refresh', false],
    ['a repair', standing['/prices'], ['/prices'], 'technical_repair', false],
  ] as const) {
    const id = await order([...targets], kind);
    // The page stays like this through the merge and the check. In the row with 'pipes' the live
    // text thus differs from what the crawl read.
    pages['/prices'] = atHandIn!;
    await handIn(id);
    await merge(id);
    // A soft expectation lets the remaining rows run, and the label says which one failed.
    expect.soft(await isTold(id), what).toBe(expected);
    // The rows share one site, so the next must find the page as the crawl read it.
    pages['/prices'] = standing['/prices']!;
  }

  const id = await order(['/prices', '/hours']);
  await handIn(id);
  await merge(id);
  // A page that answers with 404 can't be compared, so nothing is told. The old texts are kept,
  // and the order is told once the page is back.
  delete pages['/hours'];
  expect(await isTold(id)).toBe(false);
  pages['/hours'] = standing['/hours']!;
  expect(await isTold(id)).toBe(true);
});
