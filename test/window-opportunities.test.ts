/*
 * Works through a site's opportunities by single keys: j and k move, Space opens the inspector,
 * Escape closes it and w drafts a Work Order. The same keys are pressed in places where they must
 * do nothing, and the selected row is compared before and after. The window's size is changed on
 * the way, because it decides whether the focus stays on the row or goes to the inspector.
 */
import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test('the opportunities are gone through by keyboard, and one of them becomes the draft of a Work Order', async () => {
  const world = await startWorld({ seeded: true });
  const { site_uid: siteUid } = (await world.call('sites.get', { slug: 'tidewell-plumbing' })).site;
  const page = await world.window();
  await page.setViewportSize({ width: 1280, height: 720 });
  const { keyboard } = page;
  const selected = page.locator('tr[aria-current]');
  const inspector = page.getByLabel('Detail Inspector Drawer');
  await page.evaluate(`location.hash = '#/site/${siteUid}/opportunities'`);
  await selected.waitFor();
  const rows = page.locator('tr[tabindex="-1"]');
  const first = await selected.innerText();

  // Already on the first row, so going up must leave the selection where it is.
  await keyboard.press('k');
  expect(await selected.innerText()).toBe(first);
  await keyboard.press('Space');
  await inspector.waitFor();
  // The inspector makes the lists longer, and the entry stays in view.
  const { y, height } = (await selected.boundingBox())!;
  // The row's lower edge must lie within the window's height of 720.
  expect(y + height).toBeLessThanOrEqual(720);
  await keyboard.press('j');
  expect(await selected.innerText()).toBe(await rows.nth(1).innerText());
  expect(await selected.innerText()).toContain(
    await inspector.getByRole('heading', { level: 3 }).innerText(),
  );
  await keyboard.press('Escape');
  await inspector.waitFor({ state: 'detached' });
  // Below the lists nobody would see it open: the keyboard goes there, and back to the entry.
  await page.setViewportSize({ width: 960, height: 640 });
  await keyboard.press('Space');
  await page.locator('aside:focus').waitFor();
  await keyboard.press('Escape');
  await selected.locator('button:focus').waitFor();

  // There the keys are the simulator's own.
  await page.getByRole('button', { name: 'Simulate impact' }).click();
  const pages = page.getByRole('group', { name: 'Pages to model' }).getByRole('checkbox');
  // Space unticks the page, which shows that the keys reach the checkbox. The j and w after it
  // must neither move the selection nor open a draft.
  await pages.first().press('Space');
  for (const key of ['j', 'w']) await keyboard.press(key);
  expect(await pages.first().isChecked()).toBe(false);
  expect(await selected.innerText()).toBe(await rows.nth(1).innerText());
  await page.getByRole('button', { name: 'Back to Radar' }).click();
  // And here they are for whoever reads about the rivals.
  await page.getByRole('region', { name: 'Competitor Intelligence' }).focus();
  for (const key of ['k', 'w']) await keyboard.press(key);
  expect(await selected.innerText()).toBe(await rows.nth(1).innerText());

  const finding = rows.filter({ hasText: 'WARN' }).first();
  // With the focus back on the tab the list's keys work again. The loop goes down until the first
  // warning is selected, and the number of rows merely keeps it from running on for ever.
  await page.getByRole('tab', { name: 'Opportunities & Findings' }).focus();
  for (let place = 1; place < (await rows.count()); place++) {
    if ((await finding.getAttribute('aria-current')) !== null) break;
    await keyboard.press('j');
  }
  const title = await finding.getByRole('button').innerText();
  await keyboard.press('w');
  expect(await page.getByLabel('Work Order Title').inputValue()).toBe(title);

  // Looking for it again begins with nothing looked for.
  await page.getByRole('tab', { name: 'Opportunities & Findings' }).click();
  await page.getByPlaceholder('Find a query, page or issue').fill(title);
  // The title of a finding matches none of the quick wins, so this text shows that the search was
  // applied before the tab is left.
  await page.getByText('No quick wins match this search.').waitFor();
  await page.getByRole('tab', { name: 'Investigate' }).click();
  await page.getByRole('tab', { name: 'Opportunities & Findings' }).click();
  // Leaving the tab and coming back must empty the field.
  expect(await page.getByPlaceholder('Find a query, page or issue').inputValue()).toBe('');
});
