import { expect, test } from 'vitest';
import { callBridge } from './world/open-page.ts';
import { startWorld } from './world/world.ts';

test('the page reaches the service through its bridge', async () => {
  const world = await startWorld();
  const page = await world.window();
  expect(await callBridge(page, 'app.status', {})).toMatchObject({
    ok: true,
    data: { daemonConnected: true },
  });
});
