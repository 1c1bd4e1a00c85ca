/*
 * Follows an owner through the screen of a site: its lenses, releases logged by hand or proposed
 * from git, and what happens when the site is removed. Worlds are either seeded or filled with
 * small sites through the service. The tests move by the location's hash, by tabs or by the
 * keyboard alone, and much of what they check is where the keyboard stands afterwards. Small
 * helpers press buttons and read the stored releases, so that screen and service can be compared.
 */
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
  const open = (siteUid: string, lens: string) =>
    page.evaluate(`location.hash = '#/site/${siteUid}/${lens}'`);
  // Matches the button only while it is pressed, so waiting for it means waiting for that section
  // to be the chosen one.
  const section = (name: string) => page.getByRole('button', { name, exact: true, pressed: true });

  await open(acme!.site.site_uid, 'local');
  // The site has nothing for the local lens to show, so its address leads to the timeline, and the
  // tab isn't offered either.
  await page.waitForURL(/\/timeline$/);
  expect(await page.getByRole('tab', { name: 'Local & Maps' }).count()).toBe(0);

  await page.getByRole('tab', { name: 'Site history' }).click();
  await page.getByRole('button', { name: 'Watchlist' }).click();
  await page.getByRole('tab', { name: 'Reports' }).click();
  await section('Watchlist').waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Site history' }).click();
  await section('Watchlist').waitFor();
  // The same lens on another site starts from Overview: the choice of Watchlist belonged to the
  // site shown before.
  await open(bellwren!.site.site_uid, 'history');
  await section('Overview').waitFor();
});

test('a release is logged, frozen, thawed, frozen again and signed off by keyboard, and the screen follows', async () => {
  const world = await startWorld({ dueTasks: [] });
  const site = { slug: 'acme', name: 'Acme', domain: 'acme.example', url: 'https://acme.example' };
  const { site_uid: siteUid } = (await world.call('sites.create', site)).site;
  const page = await world.window();
  const { keyboard } = page;
  // Names match in part by default. Exact keeps "Regressed" apart from "Sign off as Regressed".
  const press = (name: string) => page.getByRole('button', { name, exact: true }).press('Enter');
  const stored = async () => (await world.call('releases.list', { siteUid })).releases[0]!;
  const frozen = page.getByText(/^Pages frozen until/);

  await page.evaluate(`location.hash = '#/site/${siteUid}/timeline'`);
  await press('Log Release');
  await keyboard.press('Tab');
  await keyboard.press('Escape');
  await page.getByLabel('Release Date').waitFor({ state: 'detached' });
  // No button is named here. Escape has to hand the keyboard back to Log Release, or this Enter
  // wouldn't open the form again.
  await keyboard.press('Enter');
  await page.getByLabel('Release Date').fill('2026-12-01');
  await page.getByLabel('Release Label').fill(' New prices ');
  // One page on another domain is enough to refuse the whole entry, and the alert names it. The
  // trailing comma in the next try does no harm.
  await page.getByLabel(/^Pages changed/).fill('/prices, https://other.example/prices');
  await keyboard.press('Enter');
  await page.getByRole('alert').filter({ hasText: 'other.example' }).waitFor();
  await page.getByLabel(/^Pages changed/).fill('/prices, ');
  await keyboard.press('Enter');
  await page.getByText('Release logged on timeline.').waitFor();
  expect(await stored()).toMatchObject({
    label: 'New prices',
    release_date: '2026-12-01',
    commit_sha: null,
    freeze_active: 1,
  });

  await frozen.waitFor();
  await press('Unfreeze pages');
  await frozen.waitFor({ state: 'detached' });
  // Undoing the thaw freezes the pages again. The message about that offers no Undo of its own,
  // which is checked after the freeze is back.
  await press('Undo');
  await page.getByText('Activated route freeze on "New prices".').waitFor();
  await frozen.waitFor();
  expect(await page.getByRole('button', { name: 'Undo' }).count()).toBe(0);

  await press('Regressed');
  // Escape leaves the question unanswered, so nothing may be signed yet.
  await keyboard.press('Escape');
  expect((await stored()).verdict_signed_at).toBeNull();
  await press('Regressed');
  await press('Sign off as Regressed');
  await page.getByText('Signed off "New prices" as Regressed.').waitFor();
  await page.getByText(/^Signed \d/).waitFor();
  // Signing off ends the freeze as well, without a separate thaw.
  await frozen.waitFor({ state: 'detached' });
});

test('the arrow keys pass over lenses without opening them, and the chart opens on those that offer it', async () => {
  const world = await startWorld({ seeded: true });
  const page = await world.window();
  const { site } = await world.call('sites.get', { slug: 'tidewell-plumbing' });
  await page.evaluate(`location.hash = '#/site/${site.site_uid}/timeline'`);
  const chart = page.getByRole('group', { name: /timeline\. Use the left and right/ });
  await chart.waitFor();

  await page.getByRole('tab', { name: 'Timeline & Verdicts' }).focus();
  // Arrows move the focus from tab to tab but open nothing, with Shift held or not. The chart
  // still shows, so the timeline is still the open lens; Enter then opens the one reached.
  for (const key of ['ArrowLeft', 'ArrowLeft', 'Shift+ArrowLeft']) await page.keyboard.press(key);
  await chart.waitFor();
  await page.keyboard.press('Enter');
  await chart.waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: 'Show chart · 28d' }).click();
  await chart.waitFor();
  // Opening the chart on one lens holds for others that offer it. Site history doesn't, so it is
  // hidden there and back on Reports without another click.
  await page.getByRole('tab', { name: 'Site history' }).click();
  await chart.waitFor({ state: 'hidden' });
  await page.getByRole('tab', { name: 'Reports' }).click();
  await chart.waitFor();

  await page.getByRole('tab', { name: 'Timeline & Verdicts' }).click();
  const jump = page.getByLabel('Jump to timeline section');
  await jump.selectOption('Next actions');
  await page.locator('[data-section="Next actions"] > :focus').waitFor();
  // Back on its empty option, the select can take the same section again. A select reports no
  // change when its current option is chosen.
  expect(await jump.inputValue()).toBe('');
});

test('a release that git suggests is dismissed, taken back and logged once, as the owner corrected it', async () => {
  const world = await startWorld({ seeded: true });
  const page = await world.window();
  const { site_uid: siteUid } = (await world.call('sites.get', { slug: 'tidewell-plumbing' })).site;
  const logged = async () => (await world.call('releases.list', { siteUid })).releases;
  // The seeded site may have releases already, so the test counts from here and expects one more.
  const before = (await logged()).length;
  await page.evaluate(`location.hash = '#/site/${siteUid}/timeline'`);
  const card = page.getByRole('region', { name: 'Releases proposed from git' });
  const press = (name: string) => card.getByRole('button', { name }).press('Enter');

  await press('Dismiss');
  await card.getByText('No releases are proposed right now.').waitFor();
  // The pressed button is gone, and the keyboard goes on from there.
  await card.locator(':focus').waitFor();
  await card.getByText('1 dismissed').click();
  await press('Restore');
  await press('Accept');
  await card.getByLabel('Title').fill('Prices for each system');
  // An emptied date doesn't keep the release from being logged. The pages below are parted by a
  // space and shown with a comma.
  await card.getByLabel('Release date').fill('');
  await card.getByLabel(/^Pages/).fill('/hot-water /gas');
  await card.getByLabel('Title').press('Enter');
  await card.getByText('Release logged.').waitFor();
  await page.getByRole('heading', { name: 'Prices for each system' }).waitFor();
  await page.getByText(/ · \/hot-water, \/gas$/).waitFor();
  expect(await logged()).toHaveLength(before + 1);

  await press('Read history now');
  await card.getByText('Repository folder missing').waitFor();
  // The message of an earlier success must not stand beside the error.
  expect(await card.getByRole('status').count()).toBe(0);
});

test('a site removed elsewhere makes way for the first one, once its screen was left', async () => {
  const { call, window } = await startWorld({ dueTasks: [] });
  for (const slug of ['acme', 'zenith']) {
    await call('sites.create', { slug, name: slug, domain: `${slug}.example`, url: '' });
  }
  // Relies on the list coming in the order acme, zenith.
  const [acme, zenith] = (await call('sites.list')).sites.map(({ site_uid }) => site_uid);
  const page = await window();
  const rail = (name: RegExp) => page.getByRole('button', { name }).first();
  await rail(/^zenith/).click();
  await page.getByRole('heading', { name: 'zenith' }).waitFor();

  await call('sites.delete', { siteUid: zenith!, confirm: 'purge zenith' });
  // The open screen says that its site is gone and doesn't jump to another. Only after leaving for
  // Settings and coming back is acme shown.
  await page.getByText('Could not load this site: There is no such site.').waitFor();
  await rail(/^zenith/).waitFor({ state: 'detached' });
  await rail(/^Settings$/).click();
  await rail(/^Site$/).click();
  await page.getByRole('heading', { name: 'acme' }).waitFor();

  // This time the site's screen is left before the removal, and no other site remains to take its
  // place.
  await rail(/^Inbox/).click();
  await call('sites.delete', { siteUid: acme!, confirm: 'purge acme' });
  await rail(/^acme/).waitFor({ state: 'detached' });
  await rail(/^Site$/).click();
  await page.getByText('No site selected').waitFor();
});
