import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test('a site keeps what was chosen in a lens until another site is shown, and has only the lenses it can fill', async () => {
  const world = await startWorld({ dueTasks: [] });
  const [acme, bellwren] = await Promise.all(
    ['acme', 'bellwren'].map((slug) =>
      world.call('sites.create', { slug, name: slug, domain: `${slug}.example`, url: `${slug}.example` }),
    ),
  );
  const page = await world.window();
  page.setDefaultTimeout(10_000);
  const open = (siteUid: string, lens: string) =>
    page.evaluate(`location.hash = '#/site/${siteUid}/${lens}'`);
  const section = (name: string) => page.getByRole('button', { name, exact: true, pressed: true });

  await open(acme!.site.site_uid, 'local');
  await page.waitForURL(/\/timeline$/);
  expect(await page.getByRole('tab', { name: 'Local & Maps' }).count()).toBe(0);

  await page.getByRole('tab', { name: 'Site history' }).click();
  await page.getByRole('button', { name: 'Watchlist' }).click();
  await page.getByRole('tab', { name: 'Reports' }).click();
  await section('Watchlist').waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Site history' }).click();
  await section('Watchlist').waitFor();
  await open(bellwren!.site.site_uid, 'history');
  await section('Overview').waitFor();
});
