import { expect, test } from 'vitest';
import { upsertSiteLocation } from '#engine/storage/workspace/places.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { siteIn } from './support/workspace-store.ts';
import { startWorld } from './world/world.ts';

test('the radar is read by keyboard, from pin to pin and from week to week, and a pasted export fills the profile', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'acme', has_gbp: true });
  upsertSiteLocation(workspace, { siteUid, label: 'Shop', centerLat: -31.95, centerLng: 115.86 });
  for (const [week, observedDate] of ['2026-11-15', '2026-11-22'].entries()) {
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
  const radar = page.getByRole('group', {
    name: 'Offline 5x5 coordinate radar map showing 2 of 25 pins in Top 3',
  });
  const pressed = radar.getByRole('button', { pressed: true });
  await radar.getByRole('button', { name: 'Grid pin row 3 col 3: rank #13' }).focus();
  expect(await pressed.getAttribute('aria-label')).toContain('row 3 col 3');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowLeft');
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('Grid pin row 1 col 1: Not in Top 20');
  expect(await pressed.getAttribute('aria-label')).toContain('row 1 col 1');
  await page.getByText('No competitor snapshot stored for this pin.').waitFor();

  // The grid of another week is drawn anew, and the slider keeps the keyboard.
  const weeks = page.getByRole('slider', { name: 'Scrub geo-grid snapshot week' });
  await weeks.press('ArrowLeft');
  await page.getByRole('button', { name: 'Grid pin row 3 col 3: rank #12' }).waitFor();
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
  await pasted.fill('Date,Calls,Search term,Impressions\n22/11/2026,1234,plumber perth,56');
  await page.getByRole('button', { name: 'Import GBP CSV' }).click();
  await page.getByText('Imported 1 GBP Performance rows (1 keywords).').waitFor();
  await page.getByText('1,234').waitFor();
  await page.getByText('No directory profiles checked yet.').waitFor();
});
