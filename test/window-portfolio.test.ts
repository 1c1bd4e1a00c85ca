/*
 * Checks the Portfolio against figures and records held behind it: its click totals, its weekly
 * report and the form that adds a site. Totals are computed by a separate query over the same
 * warehouse, so the page's own sums are compared with an independent count. The report is tested
 * with twelve made-up sites, enough to need three pages, and the form by reading back what was
 * stored for each new site.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { get, run } from '#engine/storage/query.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { addDays } from '#shared/calendar-day.ts';
import { searchedSite } from './support/searched-site.ts';
import { startWorld, type World } from './world/world.ts';

async function openPortfolio(world: World): Promise<Page> {
  const page = await world.window();
  await page.getByRole('button', { name: /^Portfolio/ }).click();
  return page;
}

/** The clicks of every property that has all its days in both periods, counted once each. */
function clicksInWarehouse({ service }: World, days: number): { current: number; previous: number } {
  const { gsc } = service.context.stores;
  // The periods end on the last day with final figures, not today.
  const { through } = get<{ through: string }>(
    gsc.db,
    "SELECT max(date) AS through FROM gsc_partition_log WHERE grain = 'property_anchor' AND final_at_fetch = 1",
    {},
  )!;
  // With days = 7 and a last day of 5 December, the current period starts on 29 November and the
  // one before on 22 November. A source counts if it has all 14 days logged as final. The left
  // join keeps days without a row of clicks, which would otherwise look like missing days.
  // DISTINCT then merges sources that report the same property with the same totals.
  return get(
    gsc.db,
    `WITH totals AS (
       SELECT property,
         sum(clicks) FILTER (WHERE log.date >= :latest) AS current,
         sum(clicks) FILTER (WHERE log.date < :latest) AS previous
       FROM gsc_sources JOIN gsc_partition_log AS log USING (source_id)
         LEFT JOIN gsc_daily_site AS day USING (source_id, date, filter_scope)
       WHERE retired_at IS NULL AND grain = 'property_anchor' AND final_at_fetch = 1
         AND coalesce(anchor_kind, 'property') = 'property' AND log.date BETWEEN :first AND :through
       GROUP BY source_id HAVING count(*) = :days
     )
     SELECT sum(current) AS current, sum(previous) AS previous
     FROM (SELECT DISTINCT property, current, previous FROM totals)`,
    { through, latest: addDays(through, 1 - days), first: addDays(through, 1 - 2 * days), days: 2 * days },
  )!;
}

test('the total is what the warehouse holds, over four weeks and over one, and follows it', async () => {
  const world = await startWorld({ seeded: true });
  const page = await openPortfolio(world);
  // The query runs anew on every call, so after a change in the warehouse the page is held to the
  // new sums.
  const showsTotal = async (days: number) => {
    const { current, previous } = clicksInWarehouse(world, days);
    // Guards against a comparison of next to nothing, which the page could match by accident.
    expect(previous).toBeGreaterThan(1000);
    const comparison = `vs ${previous.toLocaleString('en-AU')} in the previous ${days} days`;
    await page.getByText(comparison).waitFor();
    await page.getByText(current.toLocaleString('en-AU'), { exact: true }).waitFor();
  };
  await showsTotal(28);
  await page.getByRole('button', { name: '7 days' }).press('Enter');
  await showsTotal(7);

  const { gsc } = world.service.context.stores;
  // Written straight to the warehouse with no event raised here, so the page has to notice the
  // change without help from the test.
  writeTx(gsc.db, () => run(gsc.db, 'UPDATE gsc_daily_site SET clicks = clicks + 1000', {}));
  await showsTotal(7);

  // The keyboard stays where it can go on searching.
  const search = page.getByPlaceholder('Search sites or domains');
  await search.fill('tidewell');
  await page.getByRole('button', { name: 'Clear filters' }).press('Enter');
  await search.and(page.locator(':focus')).waitFor();

  // Back from the last site, the list stands where it was left.
  await page.setViewportSize({ width: 960, height: 640 });
  const last = page.getByRole('button', { name: /^Open Wattlebank/ });
  await last.click();
  // The list must be gone before going back, or the scroll position could be read from the view
  // that was never left.
  await last.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Go back' }).click();
  // Polled, since the position can be restored only once the list is long enough again to scroll.
  await expect.poll(() => page.locator('main').evaluate((main) => main.scrollTop)).toBeGreaterThan(200);
});

test('the week of twelve sites comes in three pages, and of one group by itself', async () => {
  const world = await startWorld();
  // Twenty days of 9 clicks cover two whole weeks, this one and the one to compare it with.
  const days = { last: '2026-12-05', count: 20, day: () => ({ clicks: 9 }) };
  for (let number = 1; number <= 12; number++) {
    // The first two shops form the small group that is picked at the end; the other ten are
    // clients.
    const group = number <= 2 ? 'own_agency' : 'local_client';
    searchedSite(world.service.context.stores, `shop-${number}`, days, { client_group: group });
  }
  const page = await openPortfolio(world);
  const decisions = page.getByRole('button', { name: /^Open Site history for/ });
  const next = page.getByRole('button', { name: 'Next report page' });
  await page.getByRole('button', { name: 'Weekly report' }).click();
  for (const [range, count] of [
    ['1–5', 5],
    ['6–10', 5],
    ['11–12', 2],
  ] as const) {
    await page.getByText(`Sites ${range} of 12`).waitFor();
    // Waiting for the last row expected comes first, because count() answers at once and could
    // still see the page before.
    await decisions.nth(count - 1).waitFor();
    expect(await decisions.count()).toBe(count);
    if (count === 5) await next.click();
  }
  expect(await next.isDisabled()).toBe(true);
  const partly = page.getByText('On this page');
  // The note shows while the report is spread over pages, and goes once the group's two sites fit
  // on one.
  expect(await partly.isVisible()).toBe(true);

  await page.getByRole('button', { name: 'Own Agency' }).click();
  await page.getByRole('button', { name: 'Copy report' }).click();
  await page.getByText('Copied as Markdown').waitFor();
  expect(await decisions.count()).toBe(2);
  expect(await partly.isVisible()).toBe(false);
});

test('a property is picked or typed by keyboard, stored as Google spells it, and asked about when unseen', async () => {
  const world = await startWorld({ seeded: true });
  const page = await openPortfolio(world);
  const { keyboard } = page;
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  const storedOf = async (slug: string) => (await world.call('sites.get', { slug })).site;
  const options = page.getByRole('option', { name: /property$/ });

  await page.getByRole('button', { name: 'Add Site', exact: true }).press('Enter');
  await keyboard.type('Pennyfern Shop');
  await press('Tab');
  await keyboard.type('shop.pennyfern.com.au');
  // Three Tabs lead from the domain to the property field, where the arrow key opens the list. For
  // an address under shop. the property of the domain above it is offered first.
  await press('Tab', 'Tab', 'Tab', 'ArrowDown');
  await options.first().getByText('This site').waitFor();
  await press('Enter');
  expect(await page.getByLabel('GSC Property').inputValue()).toBe('sc-domain:pennyfern.com.au');
  await press('Tab', 'Tab');
  // Typed in the long form, but stored as the bare number.
  await keyboard.type('properties/281664930');
  // Enter is meant to submit the form here, so Escape closes the suggestions before it.
  await press('Escape', 'Enter');
  await page.getByText(/^Added "Pennyfern Shop"/).waitFor();
  expect(await storedOf('shop-pennyfern-com-au')).toMatchObject({
    gsc_property: 'sc-domain:pennyfern.com.au',
    ga4_property_id: '281664930',
  });

  // One Enter opens the form again, so the focus must have returned to the button that adds a
  // site.
  await press('Enter');
  await keyboard.type('Elsewhere');
  await press('Tab');
  await keyboard.type('elsewhere.example');
  await press('Tab', 'Tab', 'Tab');
  await keyboard.type('https://Elsewhere.example');
  await press('Escape', 'Enter');
  const question = page.getByRole('alertdialog', { name: 'Save a Search Console property' });
  await question.waitFor();
  // Escape answers the question with no and keeps the form as typed, so the next Enter asks again.
  await press('Escape');
  expect(await page.getByLabel('GSC Property').inputValue()).toBe('https://Elsewhere.example');
  await press('Enter');
  await question.getByRole('button', { name: 'Save anyway' }).press('Enter');
  await page.getByText(/^Added "Elsewhere"/).waitFor();
  // Saved on request, the property keeps its capital letter just as it was typed.
  expect(await storedOf('elsewhere-example')).toMatchObject({ gsc_property: 'https://Elsewhere.example' });
});
