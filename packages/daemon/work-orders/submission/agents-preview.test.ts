import { expect, test } from 'vitest';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test("an agent's preview is asked for on the site's own domain alone, and the owner's anywhere", async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { url: 'https://www.shop.bäckerei.com.au' });
  siteIn(workspace, { url: 'https://other.shop.bäckerei.com.au' });
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
  });
  const { id } = workOrder;
  const { use } = await connectedAgent(world, 'Ada');
  const submit = (canaryUrl: string) =>
    use('work_order_submit', { workOrderId: id, summary: 'Wrote it.', canaryUrl, async: false });

  for (const address of [
    'https://stranger.example/?secret',
    'https://com.au/',
    'https://bäckerei.com.au/',
    'https://preview.bäckerei.com.au/',
    'https://notshop.bäckerei.com.au/',
    'https://other.shop.bäckerei.com.au/',
    'https://shop.bäckerei.com.au.stranger.example/',
    'https://shop.bäckerei.com.au@stranger.example/',
    'https:\\\\stranger.example\\.shop.bäckerei.com.au',
    'shop.bäckerei.com.au',
  ]) {
    expect(await submit(address), address).toMatchObject({
      isError: true,
      answer: { next: expect.stringContaining('without canaryUrl') },
    });
  }
  expect(world.internet.asked).toEqual([]);

  const page = () => new Response('<img src="https://stranger.example/?secret"><img src="/logo.png">');
  world.internet.host('stranger.example', page);
  const away = () => Response.redirect('https://stranger.example/?secret');
  for (const [address, answer] of [
    ['https://shop.bäckerei.com.au/menu', page],
    ['https://SHOP.xn--bckerei-5wa.com.au.:8443/menu', page],
    ['http://new.shop.bäckerei.com.au/menu', away],
  ] as const) {
    const { hostname } = new URL(address);
    world.internet.host(hostname, answer);
    const { answer: submitted } = await submit(address);
    expect(submitted.workOrder.canary_result_json, address).toContain(hostname);
    expect(new Set(world.internet.asked.map(({ url }) => new URL(url).hostname)), address).toEqual(
      new Set([hostname]),
    );
    world.internet.asked.length = 0;
  }

  const work = { id, summary: 'Wrote it.', async: false };
  await world.call('workOrders.submit', { ...work, canaryUrl: 'https://stranger.example/' });
  expect(world.internet.asked).not.toEqual([]);
});
