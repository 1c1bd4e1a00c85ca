/*
 * Drives the prospects screen in a browser page, from pricing a teardown to what becomes of the
 * prospect afterwards. Each test begins with `openProspects`, which starts a world holding one
 * client and one hosted shop, then hands back helpers that work on the same page. A test fills the
 * form, has it priced, confirms the price and follows the result in the page. Where the screen
 * can't prove enough, the test asks the service through `world.call` or looks in the provider's
 * `book`. Helpers return once their input is given, so the waiting is left to the test.
 */
import { rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { siteIn } from './support/workspace-store.ts';
import { StandInDataForSeo } from './world/dataforseo/dataforseo.ts';
import { startWorld } from './world/world.ts';

const SHOP = 'coastal-roofing.example';
const HOME = `<title>Home</title><h1>Welcome</h1><p>${'We look after your place. '.repeat(10)}</p>`;

/** The screen, in a workspace with one client, on an internet with one shop that isn't yet. */
async function openProspects({ withLogin = false } = {}) {
  // Nothing here is due by itself, so what the screen shows comes from the test's own actions.
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  siteIn(workspace, { slug: 'acme' });
  const provider = new StandInDataForSeo(world.internet);
  // The login is one `name:password` string. Only the first two pieces are kept, so a colon inside
  // the password would cut it short.
  const [login, password] = provider.login.split(':');
  // Has to be stored before the window opens: the wait further down picks its text by whether
  // there is a login.
  if (withLogin) await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  // Apart from robots.txt, each path answers with the same page and status 200, which is the
  // status the details show later.
  world.internet.host(SHOP, ({ url }) =>
    url.endsWith('/robots.txt')
      ? new Response('User-agent: *\nAllow: /')
      : new Response(HOME, { headers: { 'content-type': 'text/html' } }),
  );
  const page = await world.window();
  // `exact` keeps "Promote to client" from also matching "Promote to client…". Playwright ignores
  // it for a regular expression.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  // Changing only the hash moves between screens without reloading the page, so the window keeps
  // its state.
  const go = (place: string) => page.evaluate(`location.hash = '#/${place}'`);
  await go('prospects');
  // Before that is known, every price would go again.
  await page.getByText(withLogin ? 'Maps coverage' : 'Only the free look runs.').waitFor();
  // Leaves the suburb and the business name as they stand, so a test sets those itself. Pressing
  // Enter sends the form, and the price may come later.
  const price = async () => {
    await page.getByLabel('Website').fill(SHOP);
    await page.getByLabel('Trade or main service').fill('Roof restoration');
    await page.getByLabel('Suburb').press('Enter');
  };
  return { world, workspace, provider, page, button, go, price };
}

test('a stranger is looked at for free, sent a page, and becomes a client with all that was found', async () => {
  const { world, page, button, price } = await openProspects();
  // A locator is looked up anew at each use, so this one serves for the button's coming, going and
  // coming back.
  const confirm = button('Run it (US$0, nothing paid is sent)');
  await page.getByLabel('Suburb').fill('Geelong');
  await price();
  await confirm.waitFor();
  // A price is that of the form as it was priced.
  await page.getByLabel('Business name').fill('Coastal Roofing');
  await confirm.waitFor({ state: 'detached' });
  await price();
  await confirm.click();
  await page
    .getByText(/^Teardown finished \(Free look\)\. Cost US\$0\.0000\. Pitch saved to .*\.html\./)
    .waitFor();

  await button('Coastal Roofing').click();
  const details = page.getByRole('region', { name: `Coastal Roofing ${SHOP}` });
  await details.getByText('HTTP 200').waitFor();
  await details.getByRole('img', { name: /The AI Overview check has not run/ }).waitFor();
  // Read before the promotion, while the shop is still listed as a prospect. Its uid is needed
  // again at the end.
  const [prospect] = (await world.call('prospect.list')).prospects;
  // With the pitch file gone from the disk, opening it has to end in an alert.
  rmSync(prospect!.latestPitchPath!);
  await button('Open pitch').click();
  await page
    .getByRole('alert')
    .getByText(/^The file is no longer where/)
    .waitFor();

  await page.getByLabel('It has a Google Business Profile').check();
  // The button with the ellipsis only opens the dialog. The one without it, inside the dialog,
  // promotes.
  await button('Promote to client…').click();
  await page.getByRole('alertdialog').getByText('Google Business Profile: yes').waitFor();
  await button('Promote to client').click();
  const { site_uid: siteUid } = prospect!.site;
  // The window moves to the new client by itself. Waiting for that means the promotion is through
  // before the site is read.
  await expect.poll(() => page.evaluate('location.hash')).toContain(siteUid);
  const { site } = await world.call('sites.get', { siteUid });
  // The ticked box arrives as `has_gbp: 1`, and a client has no date left by which to decide.
  expect(site).toMatchObject({ client_group: 'local_client', has_gbp: 1, prospect_expires_at: null });
});

test('a map grid is planned around a suburb or a pasted place, paid for once confirmed, and shown to whoever comes back', async () => {
  const { provider, page, button, go, price } = await openProspects({ withLogin: true });
  const [latitude, longitude] = [page.getByLabel('Centre latitude'), page.getByLabel('Centre longitude')];
  // Reads both fields at once without waiting, so a change of suburb has to show in them
  // immediately.
  const centre = async () => [await latitude.inputValue(), await longitude.inputValue()];
  await page.getByLabel('Suburb').fill('fremantle wa');
  expect(await centre()).toEqual([
    expect.stringMatching(/^-32\.\d{4}$/),
    expect.stringMatching(/^115\.\d{4}$/),
  ]);
  // One letter less and the suburb is no longer recognised. The centre must empty, or the grid
  // would be planned around the place named before.
  await page.getByLabel('Suburb').fill('fremantle w');
  expect(await centre()).toEqual(['', '']);
  // `dispatchEvent` returns false when a handler called `preventDefault`, which needs
  // `cancelable`. So true means the paste was left to the browser, and false means the screen took
  // it over. A made-up event inserts no text by itself.
  const paste = (text: string) =>
    page.evaluate(`(() => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', ${JSON.stringify(text)});
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      return document.querySelector('[aria-label="Centre longitude"]').dispatchEvent(event);
    })()`);
  expect(await paste('115.86')).toBe(true);
  // The link holds two places: the map's view after `@` and the pinned place after `!3d` and
  // `!4d`. The pinned one must win, giving -86 and 115.8605 and not -31.9 and 115.8.
  expect(await paste('https://www.google.com/maps/place/X/@-31.9,115.8,15z/data=!3d-86!4d115.8605')).toBe(
    false,
  );
  expect(await centre()).toEqual(['-86', '115.8605']);

  // A latitude of -86 lies outside -85 to 85, so the form answers with an alert and no price.
  await price();
  await page.getByRole('alert').getByText('Maps grids need a latitude between -85 and 85.').waitFor();
  await latitude.fill('-31.95');
  await page.getByRole('img', { name: /^Planned Maps grid of 5 by 5 .* 10 km from the centre/ }).waitFor();
  // An arrow key moves a radio group to its next choice, here from Budget Queued to what the
  // result calls Fast Live.
  await page.getByRole('radio', { name: /^Budget Queued/ }).press('ArrowRight');
  await price();
  await page.getByText(/^Maps 5×5 grid at -31\.95000, 115\.86050 · radius 10 km$/).waitFor();
  // Pricing alone must not order anything from the provider.
  expect(provider.book).toEqual([]);

  await button(/^Confirm and spend up to US\$/).click();
  // The run may already be over when the page is looked at, so either word will do.
  await page.getByText(/^Teardown (queued|finished) \(Fast Live\)/).waitFor();
  // Leaving and coming back shows that the result belongs to the prospect and not just to the form
  // that ordered it.
  await go('inbox');
  await go('prospects');
  await page.getByRole('row', { name: SHOP }).getByText('/ 25').waitFor();
  // The grid has 5 × 5 = 25 points, and the book has to hold more entries than that.
  expect(provider.book.length).toBeGreaterThan(25);
});

test('a prospect that has to be decided on is found, led to and removed', async () => {
  const { workspace, page, button, go } = await openProspects();
  // Added behind the open page's back, which is why the list is refreshed before it is used.
  const uids = Array.from({ length: 60 }, (_, at) =>
    siteIn(workspace, { slug: `shop-${at}`, client_group: 'prospect' }),
  );
  const due = uids[42]!;
  // The same `site_uid` makes this a change to the existing prospect. It is the only one given a
  // date here, hence "Decision due (1)" later.
  upsertSite(workspace, {
    ...{ site_uid: due, slug: 'shop-42', name: 'Shop 42', url: 'https://shop-42.example/' },
    prospect_expires_at: '2026-01-31T00:00:00Z',
  });
  await button('Refresh prospects').click();
  await button('60 prospects').click();
  // Typed without naming a field: pressing the button before must have put the keyboard in the
  // search.
  await page.keyboard.type('shop 42');
  await button('Shop 42').press('Enter');
  await page.getByText('31 Jan 2026').waitFor();
  await page.getByRole('searchbox').fill('nobody');
  await page.getByText('No matching prospects').waitFor();
  // `count` doesn't wait, so it is only asked once the empty list is there. A prospect that is
  // filtered out must not leave its details open.
  expect(await page.getByText('31 Jan 2026').count()).toBe(0);

  // The search was last set to "nobody", which matches no row, so the link has to bring the row
  // back as well as focus it.
  await go(`prospects?focus=prospect:${due}`);
  await expect.poll(() => page.locator(':focus').getAttribute('data-focus')).toBe(`prospect:${due}`);
  await button('Decision due (1)').click();
  await page.getByRole('status').getByText('1 of 60').waitFor();
  await button('Shop 42').click();
  await button('Export or remove…').click();
  await button('Remove Shop 42 for good…').click();
  // Removal can't be undone, so the name must be typed before the last button is pressed.
  await page.getByLabel(/^To confirm, type/).fill('Shop 42');
  await button('Remove Shop 42').click();
  await page
    .getByRole('status')
    .getByText(/^Shop 42 was removed: /)
    .waitFor();
  // 59 prospects remain, but none is due, so the filter and not the list comes up empty.
  await page.getByText('No matching prospects').waitFor();
});
