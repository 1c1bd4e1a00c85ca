/*
 * Walks a new owner through the setup guide, including its detours: a site that is down, an
 * address that isn't one, a first site that is removed, and a login service only a terminal can
 * turn on. Most tests open the window on an empty workspace, so the guide comes up by itself. The
 * world's internet decides what a site answers, and hosting the same name again changes that
 * answer for the next check. The last test opens its page with `openPage` instead, because it
 * needs its own service manager.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { LaunchAgentServiceManager } from '#engine/daemon/login-service/launch-agent-service-manager.ts';
import { nodeServiceFs } from '#engine/daemon/login-service/service-fs.ts';
import { standardDataDir } from '#engine/storage/data-dir.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { pretendEnv } from './support/pretend.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import type { Answer } from './world/internet/internet.ts';
import { callBridge, openPage } from './world/open-page.ts';
import { startWorld } from './world/world.ts';

/**
 * Builds a site whose home page has the given head. Other paths, robots.txt among them, answer
 * 404.
 */
const page =
  (head: string): Answer =>
  ({ url }) =>
    new URL(url).pathname === '/'
      ? new Response(`<!doctype html><head>${head}</head>`, { headers: { 'content-type': 'text/html' } })
      : new Response('', { status: 404 });

/** Goes on with the Tab key until the named control has the keyboard, then presses it. */
async function press(window: Page, name: string): Promise<void> {
  // Tabs before it looks, so a control that already has the keyboard is not pressed at once. The
  // limit turns an unreachable control into a clear error and not an endless loop.
  for (let stops = 0; stops < 60; stops += 1) {
    await window.keyboard.press('Tab');
    // `:focus` finds nothing while the clock inside a time field has the keyboard.
    const label = await window.evaluate<string | null>(
      `document.activeElement.getAttribute('aria-label') ?? document.activeElement.textContent`,
    );
    // The whole name must match, so "Continue" doesn't press "Continue setup".
    if (label?.trim() !== name) continue;
    await window.keyboard.press('Enter');
    return;
  }
  throw new Error(`The keyboard doesn't reach "${name}".`);
}

test('a new owner learns by keyboard alone whether a site can be found, and goes on where the window ended', async () => {
  const world = await startWorld({ dueTasks: [] });
  world.internet.host('www.tidewell.example', page('<meta name="robots" content="noindex">'));
  const window = await world.window();
  await window.getByRole('heading', { name: 'Welcome' }).waitFor();
  await press(window, 'Skip to the screen');
  await press(window, 'Start');
  await window.getByRole('heading', { name: 'First site' }).waitFor();
  await window.keyboard.press('Tab');
  await window.keyboard.type('www.tidewell.example/areas/highton?from=mail');
  await window.keyboard.press('Enter');
  await window.getByText('The home page answers.').waitFor();
  await window.getByText('asks search engines to leave it out ("noindex")').waitFor();
  expect((await world.call('sites.list')).sites).toMatchObject([
    { name: 'Tidewell', domain: 'tidewell.example', url: 'https://www.tidewell.example' },
  ]);

  // The guide must come back to this step with its finding, and not to the beginning.
  await window.reload();
  await window.getByText('asks search engines to leave it out').waitFor();
  // Hosted again without the robots tag, so the next check finds a page that may be listed.
  world.internet.host('www.tidewell.example', page(''));
  await press(window, 'Check again');
  await window.getByText('Search engines may list the home page.').waitFor();

  await press(window, 'Continue setup');
  for (const heading of ['Background service', 'Google', 'PageSpeed and DataForSEO', 'Backups']) {
    // Each step has a button named Continue. Without waiting for the heading, the one of the step
    // before could be pressed twice.
    await window.getByRole('heading', { name: heading, exact: true }).waitFor();
    await press(window, 'Continue');
  }
  await press(window, 'Finish');
  await window.getByRole('heading', { name: 'Set up Drumel' }).waitFor({ state: 'detached' });
  await window.reload();
  // The Inbox has to be there before the guide is counted, as `count` doesn't wait and an unloaded
  // page would pass.
  await window.getByRole('heading', { name: 'Inbox' }).waitFor();
  expect(await window.getByRole('heading', { name: 'Set up Drumel' }).count()).toBe(0);
});

test('the guide does not open over a place that was chosen before it, and comes with the next window', async () => {
  const world = await startWorld({ dueTasks: [] });
  // A gate for the test to open: until `count` is called, the window can't learn how many sites
  // there are.
  const { promise: isCounted, resolve: count } = Promise.withResolvers<void>();
  const { dispatcher } = world.service;
  // Taken before the spy replaces the method, or the replacement would call itself. Binding keeps
  // its `this`.
  const dispatch = dispatcher.dispatch.bind(dispatcher);
  vi.spyOn(dispatcher, 'dispatch').mockImplementation(async (method, ...request) => {
    // Either tells how many sites there are.
    if (['daemon.status', 'portfolio.list'].includes(method)) await isCounted;
    return dispatch(method, ...request);
  });
  const window = await world.window();
  // The owner chooses a place while the window still doesn't know whether a guide is needed.
  await window.getByRole('button', { name: /^Portfolio/ }).click();
  count();
  const isDecided = async () => JSON.stringify(await callBridge(window, 'setup.state', {}));
  // Asked through the window's own bridge. Once the state reads `in_progress` the guide has been
  // decided on, so finding the Portfolio still there means something.
  await expect.poll(isDecided).toContain('in_progress');
  expect(await window.getByRole('heading', { name: 'Portfolio', exact: true }).count()).toBe(1);
  await window.reload();
  await window.getByRole('heading', { name: 'Welcome' }).waitFor();
});

test('a site that does not answer is an answer, and what is no address is asked for again', async () => {
  const world = await startWorld({ dueTasks: [] });
  world.internet.host('down.example', () => new Response('', { status: 503 }));
  const window = await world.window();
  await window.getByRole('button', { name: 'Start', exact: true }).click();
  const address = window.getByLabel('Website address');
  await address.fill('my site');
  await window.keyboard.press('Enter');
  await window.getByText('Enter a public website address').waitFor();
  // Matches only when the field itself has the focus, so the owner can type again at once.
  await address.and(window.locator(':focus')).waitFor();
  await address.fill('down.example');
  await window.keyboard.press('Enter');
  // A 503 is reported as a finding about the site, with a retry, while the address itself is
  // accepted.
  await window.getByText('it answers with HTTP 503').waitFor();
  await window.getByRole('button', { name: 'Retry snapshot' }).waitFor();

  const snapshotAll = async () => {
    // Time passes first, so each snapshot is later than the one before. With `async: false` the
    // call returns when the snapshot is done.
    await world.clock.sleep(15 * MINUTE_MS);
    await world.call('runs.snapshot', { async: false });
  };
  // The site recovers without a touch in the window, which has to replace the failure with the
  // newer result.
  world.internet.host('down.example', page(''));
  await snapshotAll();
  await window.getByText('Search engines may list the home page.').waitFor();
  await window.getByText('Latest home page checks').waitFor();
  expect(await window.getByText('The snapshot failed.').count()).toBe(0);

  world.internet.host('down.example', () => new Response('', { status: 503 }));
  await snapshotAll();
  await window.getByRole('button', { name: 'Correct the address' }).click();
  await window.getByLabel('Website address').and(window.locator(':focus')).waitFor();
  // The old address is filled in again, so it can be corrected and not retyped.
  expect(await window.getByLabel('Website address').inputValue()).toContain('down.example');
});

test('the first site is asked for again once it was removed', async () => {
  const { call, window: open } = await startWorld({ dueTasks: [] });
  const window = await open();
  await window.getByRole('button', { name: 'Start', exact: true }).click();
  await window.getByLabel('Website address').fill('tidewell.example');
  await window.keyboard.press('Enter');
  // The heading gets the focus once the site is added, so waiting for it means the list below has
  // an entry.
  await window.getByRole('heading', { name: 'Tidewell' }).and(window.locator(':focus')).waitFor();
  const [site] = (await call('sites.list')).sites;
  // Deleting asks for the word `purge` and the slug, so a uid alone is not enough.
  await call('sites.delete', { siteUid: site!.site_uid, confirm: `purge ${site!.slug}` });
  await window.getByText('Your previous site isn’t in this workspace.').waitFor();
  await window.getByLabel('Website address').waitFor();
});

test('what came of saving a login is seen where it was typed', async () => {
  const window = await (await startWorld({ dueTasks: [] })).window();
  // A low window makes it likely that the form is reached by scrolling, where a notice at the top
  // of the page would be missed.
  await window.setViewportSize({ width: 960, height: 640 });
  await window.getByRole('button', { name: /^5\. PageSpeed and DataForSEO/ }).click();
  await window.getByLabel('DataForSEO Login Email').fill('owner@tidewell.example');
  await window.getByLabel('API Password').fill('0123456789abcdef');
  await window.keyboard.press('Enter');
  const notice = window.getByRole('status').filter({ hasText: 'DataForSEO credentials stored' });
  // Measured from the top of the visible area: a notice scrolled out of sight above would have a
  // negative `y`.
  expect((await notice.boundingBox())!.y).toBeGreaterThanOrEqual(44);
});

test('a login service that only a terminal can turn on is to do until it is on', async () => {
  const home = temporaryFolder();
  // Must come before `standardDataDir`, which then picks a folder below the temporary home and not
  // the real one.
  pretendEnv({ HOME: home, XDG_DATA_HOME: home, LOCALAPPDATA: home, XDG_RUNTIME_DIR: undefined });
  const dataDir = standardDataDir();
  await startWorld({ dataDir, dueTasks: [] });
  // One switch for both signs the manager goes by: the command's exit code and whether its files
  // exist. Turning it on changes both together.
  let isOn = false;
  const serviceManager = new LaunchAgentServiceManager({
    runner: async () => ({ code: isOn ? 0 : 113, stdout: '', stderr: '' }),
    fs: { ...nodeServiceFs, exists: () => isOn },
  });
  const { page, close } = await openPage({
    dataDir,
    autoSpawn: false,
    serviceManager,
    usesLoginService: false,
  });
  // This page was not opened by the world, so its closing is arranged here.
  onTestFinished(close);
  await page.getByRole('button', { name: '3. Background service, To do' }).click();
  const card = page.getByRole('region', { name: 'Login service' });
  await card.getByText(/drumel -- service enable$/).waitFor();
  // The card gives the command to type and offers no button, since the window can't do it.
  expect(await card.getByRole('button').count()).toBe(0);

  isOn = true;
  // Coming back from the terminal gives the window the focus, and that is when it looks at the
  // service again.
  await page.evaluate(`dispatchEvent(new Event('focus'))`);
  await page.getByRole('button', { name: '3. Background service, Done' }).waitFor();
  await card.getByText('It is on.').waitFor();
});
