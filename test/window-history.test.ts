import { expect, test } from 'vitest';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { searchedSite } from './support/searched-site.ts';
import { startWorld } from './world/world.ts';

test('a day is opened and left by keyboard, and a comparison set by hand comes back', async () => {
  const world = await startWorld({ seeded: true });
  const page = await world.window();
  const { keyboard } = page;
  const { site } = await world.call('sites.get', { slug: 'tidewell-plumbing' });
  await page.evaluate(`location.hash = '#/site/${site.site_uid}/history'`);
  const dates = page.getByRole('button', { name: 'Choose dates and comparison' });
  const compared = page.getByRole('figure').getByRole('listitem').nth(1);
  const slider = page.getByRole('slider', { name: 'Inspect daily google clicks' });

  await slider.waitFor();
  await dates.press('Enter');
  await keyboard.press('Escape');
  await page.getByLabel('End date').waitFor({ state: 'detached' });
  await keyboard.press('Enter');
  await page.getByLabel('Compare with').selectOption('Custom dates');
  const end = page.getByLabel('Comparison end date');
  const latest = await end.inputValue();
  await end.fill(await page.getByLabel('End date', { exact: true }).inputValue());
  await page.getByRole('alert').filter({ hasText: 'so the periods do not overlap.' }).waitFor();
  await end.fill(latest.replace(/\d\d$/, '01'));
  await keyboard.press('Enter');
  await end.waitFor({ state: 'detached' });
  await slider.waitFor();
  const byHand = await compared.textContent();

  await dates.press('Enter');
  await slider.press('Home');
  await keyboard.press('ArrowRight');
  await keyboard.press('Enter');
  await page.getByRole('button', { name: 'Return to 28 days' }).press('Enter');
  await slider.waitFor();
  expect(await compared.textContent()).toBe(byHand);
  expect(await page.getByLabel('End date', { exact: true }).count()).toBe(0);
});

test('what someone else saved meanwhile is never overwritten by a hypothesis begun before', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'acme', { last: '2026-12-04', count: 60, day: () => ({ clicks: 1 }) });
  const [first] = ['2026-10-30', '2026-11-20'].map((releaseDate) =>
    createRelease(stores.workspace, { siteUid, releaseDate, label: 'New menu', affectedPrefixes: [] }),
  );
  const releaseId = first!.id;
  const { revision } = (await world.call('site.experiments', { siteUid, releaseId })).selected!;
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/history?focus=experiment:${releaseId}:7'`);
  const text = page.getByLabel('What do you expect to change?');
  const save = page.getByRole('button', { name: 'Save hypothesis' });

  await page.locator(`[data-focus="experiment:${releaseId}:7"]:focus`).waitFor();
  await page.getByRole('button', { name: 'Add hypothesis' }).click();
  await text.fill('More calls from the menu.');
  await world.call('site.experimentSave', { siteUid, releaseId, hypothesis: 'More clicks.', revision });
  await page.getByRole('alert').filter({ hasText: 'The saved experiment changed.' }).waitFor();
  expect(await save.isDisabled()).toBe(true);
  expect(await text.inputValue()).toBe('More calls from the menu.');

  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Edit hypothesis' }).click();
  expect(await text.inputValue()).toBe('More clicks.');
  await text.fill('Many more clicks.');
  await save.click();
  await page.getByText('Hypothesis saved.').waitFor();
  await page.getByRole('button', { name: 'Remove' }).click();
  await page.getByRole('button', { name: 'Remove hypothesis' }).click();
  await page.getByRole('button', { name: 'Add hypothesis' }).waitFor();
});
