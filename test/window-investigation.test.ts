/*
 * Follows a page that lost clicks from the Inbox's opportunity review to its investigation, and
 * from there to a drafted Work Order. The first test asks the service which site has a page to
 * watch and then looks for that same one on screen. The second builds its own 56 days of clicks,
 * shaped so that the loss shows over four weeks and hardly over one.
 */
import { expect, test } from 'vitest';
import { searchedSite } from './support/searched-site.ts';
import { startWorld } from './world/world.ts';

test('the Inbox leads to the page it watches, and a page that lost clicks becomes the draft of a Work Order', async () => {
  const world = await startWorld({ seeded: true });
  const { sites } = await world.call('sites.list', {});
  const reviews = await Promise.all(
    sites.map(async (site) => ({
      site,
      ...(await world.call('site.opportunityReview', { siteUid: site.site_uid })),
    })),
  );
  // Takes the first seeded site whose review has state "watch"; its name and path are what the
  // page is compared with below.
  const watched = reviews.find(({ state }) => state === 'watch')!;
  const page = await world.window();

  await page.evaluate(`location.hash = '#/inbox'`);
  await page.getByText('Review opportunities').click();
  const review = page.getByRole('region', { name: 'Opportunity review' });
  const entry = review.getByRole('listitem').filter({ hasText: watched.site.name }).getByRole('button');
  // The count in the loop doesn't wait for anything, so the list must be drawn first. The loop
  // then turns pages until the site's entry is there.
  await review.getByRole('listitem').first().waitFor();
  while ((await entry.count()) === 0) await review.getByRole('button', { name: /^Next/ }).click();
  await entry.click();
  await review.getByRole('button', { name: 'Open investigation' }).click();

  const reason = page.getByRole('status').filter({ hasText: `Watch ${watched.path}` });
  await reason.waitFor();
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('7 days');
  expect(await page.getByRole('button', { pressed: true }).filter({ hasText: watched.path! }).count()).toBe(
    1,
  );
  const slider = page.getByRole('slider', { name: 'Inspect daily Google clicks' });
  const last = await slider.getAttribute('aria-valuetext');
  await slider.press('ArrowLeft');
  expect(await slider.getAttribute('aria-valuetext')).not.toBe(last);

  // The reason belongs to the 7 days it was found in: it goes with another range and comes back
  // with its own.
  await page.getByRole('button', { name: '28 days' }).click();
  await reason.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '7 days' }).click();
  await reason.waitFor();
  const draft = page.getByRole('button', { name: 'Draft work order' });
  // A draft needs a chosen page, so its button is gone for the whole site.
  await page.getByRole('button', { name: 'Whole site' }).click();
  await draft.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'This page' }).click();
  await draft.click();
  expect(await page.getByLabel('Work Order Title').inputValue()).toBe(
    `Investigate lost Google clicks on ${watched.path}`,
  );
});

const LAST = '2026-12-04';

test('what a page lost some weeks ago is shown over 28 days, with that page chosen', async () => {
  const world = await startWorld({ dueTasks: [] });
  // Others lost more, but the menu is still losing.
  const others = ['/', '/a', '/b', '/c', '/d'];
  // The menu gets 12 clicks a day until 12 November, then 3, and 2 on the last day. Over 28 days
  // that is 137 after 336, but over 7 days just 20 after 21. The others lose more in four weeks,
  // 680 after 1,120, yet stand still in the last two at 140 each.
  const day = (date: string) => {
    const menu = date < '2026-11-13' ? 12 : date < LAST ? 3 : 2;
    const each = date < '2026-11-13' ? 40 : 20;
    return { pages: { ...Object.fromEntries(others.map((path) => [path, each])), '/menu?a=1': menu } };
  };
  searchedSite(world.service.context.stores, 'north', { last: LAST, count: 56, day });
  const page = await world.window();
  await page.getByRole('button', { name: 'Review opportunities' }).click();
  await page.getByRole('button', { name: 'Open investigation' }).click();
  await page.getByRole('button', { name: '28 days', pressed: true }).waitFor();
  await page.locator(':focus[aria-pressed=true]').getByText('/menu?a=1').waitFor();
  // The way back leads there too.
  await page.getByRole('tab', { name: 'Timeline' }).click();
  await page.getByRole('tab', { name: 'Timeline', selected: true }).waitFor();
  await page.keyboard.press('Alt+ArrowLeft');
  await page.locator(':focus[aria-pressed=true]').getByText('/menu?a=1').waitFor();
});
