/*
 * Takes the Local page of a site through reading a map grid, importing performance figures, buying
 * a new grid and checking directories. The first test writes two weeks of pin ranks into the store
 * and checks what is drawn from them by arithmetic. The second starts with no location and no
 * login and supplies them one at a time, so each refusal is seen before the step that lifts it.
 * The search provider and the websites are answered by the world's own internet.
 */
import { expect, test } from 'vitest';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { siteIn } from './support/workspace-store.ts';
import { StandInDataForSeo } from './world/dataforseo/dataforseo.ts';
import { startWorld } from './world/world.ts';

test('the radar is read by keyboard, from pin to pin and from week to week, and a pasted export fills the profile', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'acme', has_gbp: true });
  upsertSiteLocation(workspace, { siteUid, label: 'Shop', centerLat: -31.95, centerLng: 115.86 });
  for (const [week, observedDate] of ['2026-11-15', '2026-11-22'].entries()) {
    // Five rows of five pins, 0.02 degrees apart, with the shop at the thirteenth. The first pin
    // has no rank and the rest have their position plus the week, so the middle one is 12 in the
    // first week and 13 in the second.
    insertRankObservations(
      workspace,
      Array.from({ length: 25 }, (_, at) => ({
        ...{ siteUid, observedDate, kind: 'maps_pin' as const, queryText: 'plumber' },
        locationCoordinate: `${-31.91 - 0.02 * Math.floor(at / 5)},${115.82 + 0.02 * (at % 5)}`,
        rankPos: at === 0 ? null : at + week,
      })),
    );
  }

  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/local'`);
  // The count is part of the name: in the later week two pins rank 2 and 3, while in the earlier
  // one three make the Top 3. This locator therefore matches the later week alone.
  const radar = page.getByRole('group', {
    name: 'Offline 5x5 coordinate radar map showing 2 of 25 pins in Top 3',
  });
  const pressed = radar.getByRole('button', { pressed: true });
  await radar.getByRole('button', { name: 'Grid pin row 3 col 3: rank #13' }).focus();
  expect(await pressed.getAttribute('aria-label')).toContain('row 3 col 3');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  // There are just two rows above the third, so this key must stop at the edge and not wrap round
  // or leave the grid.
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowLeft');
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('Grid pin row 1 col 1: Not in Top 20');
  expect(await pressed.getAttribute('aria-label')).toContain('row 1 col 1');
  await page.getByText('No competitor snapshot stored for this pin.').waitFor();

  const ranks = page.getByRole('group', { name: /^Average rank by grid/ });
  // Averages leave out the pin without a rank and those beyond 20: ranks 2 to 20 give 11.0 for the
  // later week, and 1 to 20 give 10.5 for the earlier.
  await ranks.press('ArrowLeft');
  await page.getByText('22 Nov 2026 · Own #11.0').waitFor();
  await ranks.press('ArrowLeft');
  await page.getByText('15 Nov 2026 · Own #10.5').waitFor();

  // The grid of another week is drawn anew, and the slider keeps the keyboard.
  const weeks = page.getByRole('slider', { name: 'Scrub geo-grid snapshot week' });
  await weeks.press('ArrowLeft');
  await page.getByRole('button', { name: 'Grid pin row 3 col 3: rank #12' }).waitFor();
  // Polled, because the focus is to be on the slider once the new grid has been drawn.
  await expect
    .poll(() => page.locator(':focus').getAttribute('aria-label'))
    .toBe('Scrub geo-grid snapshot week');
  await page.keyboard.press('ArrowRight');
  await radar.waitFor();

  await page.getByRole('button', { name: 'Import CSV' }).click();
  const pasted = page.getByRole('textbox', { name: 'Paste GBP Performance CSV export' });
  await pasted.fill('Date,Calls\nsoon,4');
  await page.getByRole('button', { name: 'Import GBP CSV' }).click();
  await page.getByRole('alert').getByText('"soon" is no date').waitFor();
  // The date is read with the day first, and the one line carries both a day's calls and a search
  // term. One day out of 28 is then covered.
  await pasted.fill('Date,Calls,Search term,Impressions\n22/11/2026,1234,plumber perth,56');
  await page.getByRole('button', { name: 'Import GBP CSV' }).click();
  await page.getByText('Imported 1 GBP Performance rows (1 keywords).').waitFor();
  await page.getByText('1,234').waitFor();
  await page.getByText('1 of 28 days to 22 Nov 2026').waitFor();
  await page.getByRole('button', { name: 'Import CSV' }).click();
  // This form has a second heading line and no date at all, so it is refused until a line above it
  // says which days it covers.
  const googles = 'Store code,Business name,Calls\n,,Number of calls\n0254,Corner Bakery,2345';
  await pasted.fill(googles);
  await page.getByRole('button', { name: 'Import GBP CSV' }).click();
  await page.getByRole('alert').getByText('Paste that into a line above the rest').waitFor();
  // The wait is set up before the click and awaited after it; otherwise the event could be missed,
  // or the test would wait for a click still to come.
  const chosen = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Choose a file' }).click();
  // The file's name supplies the missing days and is put above its text. From 2026-11-1, a day
  // without a leading zero, to 2026-11-30 makes 30 days.
  const name = 'GMB insights - 2026-11-1 - 2026-11-30.csv';
  await (await chosen).setFiles({ name, mimeType: 'text/csv', buffer: Buffer.from(googles) });
  await expect.poll(() => pasted.inputValue()).toBe(`${name}\n${googles}`);
  await page.getByRole('button', { name: 'Import GBP CSV' }).click();
  await page.getByText('30 days to 30 Nov 2026').waitFor();
  await page.getByText('2,345').waitFor();
  await page.getByText('No directory profiles checked yet.').waitFor();
  await page.getByRole('button', { name: 'Verify Directories' }).click();
  await page.getByText('No directory profile could be checked. They are found by links').waitFor();
});

test('a grid is priced for what was typed, bought once its price is confirmed, and collected', async () => {
  const world = await startWorld({ dueTasks: [] });
  const provider = new StandInDataForSeo(world.internet);
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, {
    slug: 'acme',
    name: 'Acme',
    url: 'https://acme.example/',
    has_gbp: true,
  });
  const queries = ['plumber', 'drains', 'gas fitter', 'hot water', 'roof plumber'];
  await world.call('trackedQueries.add', { siteUid, queries, kinds: ['maps_grid'] });
  // The provider knows the query as "Gas leak", so the spaces typed around it later must be gone
  // before it is asked.
  provider.pages.set('Gas leak', [
    { type: 'maps_search', rank_group: 2, title: 'Acme', domain: 'acme.example' },
  ]);

  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/local'`);
  const button = (name: string) => page.getByRole('button', { name });
  const price = button('Preview 5×5 cost (queued)');
  await page.getByText('Set the business location (coordinates)').waitFor();
  const query = page.getByRole('combobox', { name: 'Maps grid search query' });
  // Five queries are tracked, but four are offered as buttons.
  expect(await page.getByRole('group', { name: 'Tracked Maps queries' }).getByRole('button').count()).toBe(4);
  await button('hot water').click();
  expect(await query.inputValue()).toBe('hot water');
  // A query alone isn't enough for a price: without coordinates there are no pins to ask about.
  expect(await price.isDisabled()).toBe(true);

  await world.call('locations.upsert', {
    siteUid,
    label: 'Shop',
    centerLat: -31.95,
    centerLng: 115.86,
    gridRadiusKm: 4,
  });
  await query.fill('  Gas leak ');
  await price.click();
  const panel = page.getByRole('region', { name: 'Confirm paid run: 5×5 Maps grid for "Gas leak"' });
  // The price is for 25 pins, which comes to US$0.0006 a pin.
  await panel.getByRole('button', { name: 'Confirm and spend up to US$0.0150' }).click();
  // Without a login nothing is bought, which is no success.
  await page.getByRole('alert').getByText('DataForSEO').waitFor();
  expect(provider.asked).toEqual([]);

  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  await price.click();
  await panel.getByRole('button', { name: 'Confirm and spend up to US$0.0150' }).click();
  await page.getByText('5×5 Maps grid (queued) for "Gas leak" sent · charged US$0.0150.').waitFor();
  // One order for each pin. The results are fetched by a separate step that costs nothing.
  expect(provider.book).toHaveLength(25);
  await button('Collect finished results (US$0)').click();
  await page.getByText('Collected 25 pending receipt(s) (US$0.0000).').waitFor();
  await page.getByRole('button', { name: 'Grid pin row 5 col 5: rank #2' }).waitFor();
  await page.getByText('Radius 4 km').waitFor();

  await button('Sync API').click();
  await page.getByText('is not connected to Google').waitFor();
  // The owner's phone number is what the directory is measured against. The site's home page links
  // to the profile, and the profile shows another number, hence the mismatch.
  const known = { factKey: 'phone', value: '08 5550 0142', sourceKind: 'owner_confirmed' } as const;
  await world.call('facts.upsert', { siteUid, ...known });
  const html = (text: string) => new Response(text, { headers: { 'content-type': 'text/html' } });
  world.internet.host('acme.example', () =>
    html('<a href="https://www.hotfrog.com.au/company/1">Hotfrog</a>'),
  );
  // An empty robots.txt forbids nothing, so the profile may be fetched.
  world.internet.host('www.hotfrog.com.au', ({ url }) =>
    url.endsWith('robots.txt') ? new Response('') : html('<h1>Acme</h1><p>08 5550 7777</p>'),
  );
  await button('Verify Directories (US$0)').click();
  await page.getByText('consistency across 1 directory profile(s).').waitFor();
  await page.getByText('NAP Mismatch').waitFor();
});
