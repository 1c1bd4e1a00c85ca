import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { DaemonConnector } from '#main/connector/daemon-connector.ts';
import { openPage } from './world/open-page.ts';
import { startWorld, type World } from './world/world.ts';

async function openPortfolio(world: World): Promise<Page> {
  const page = await world.window();
  await page.getByRole('button', { name: /^Portfolio/ }).click();
  return page;
}

function addSite({ call }: World, slug: string) {
  return call('sites.create', { slug, name: slug, domain: `${slug}.example`, url: `${slug}.example` });
}

async function typeSite({ keyboard }: Page, name: string, domain: string): Promise<void> {
  await keyboard.type(name);
  await keyboard.press('Tab');
  await keyboard.type(domain);
  await keyboard.press('Enter');
}

test('a site is added by keyboard, as a client writes its address, and only once', async () => {
  const world = await startWorld();
  const page = await world.window();
  const name = 'Upper Tarrabool Equine and Large Animal Veterinary Hospital, Southern Vales Site';
  const addButton = page.getByRole('button', { name: 'Add Site', exact: true });

  await page.getByRole('button', { name: 'Add your first site' }).press('Enter');
  await page.locator(':focus').and(page.getByLabel('Site Name')).waitFor();
  await typeSite(page, name, 'https://WWW.Example.com.au/');
  await page.getByText(`Added "${name}" (example.com.au) in Audit-Only mode.`).waitFor();
  await page.getByRole('button', { name: `Open ${name} (example.com.au)` }).waitFor();
  await addButton.and(page.locator(':focus')).waitFor();

  await page.keyboard.press('Enter');
  await typeSite(page, 'The same', 'example.com.au');
  await page.getByRole('alert').getByText('A site with that domain already exists.').waitFor();
  expect(await page.getByLabel('Domain', { exact: true }).inputValue()).toBe('example.com.au');
  expect((await world.call('sites.list')).sites).toHaveLength(1);
});

test('a press on plain text puts no frame around the screen, and controls still show the keyboard', async () => {
  const page = await openPortfolio(await startWorld({ dueTasks: [] }));
  const frame = () => page.evaluate<string>('getComputedStyle(document.activeElement).outlineStyle');
  await page.getByRole('heading', { name: 'Portfolio', exact: true }).click();
  await page.keyboard.press('Shift');
  expect([await page.locator('main:focus').count(), await frame()]).toEqual([1, 'none']);
  await page.keyboard.press('Tab');
  expect(await frame()).toBe('solid');
});

/** On a busy computer the window may have found the service by itself before. */
async function retry(page: Page): Promise<void> {
  const button = page.getByRole('button', { name: 'Retry' });
  await button.click({ timeout: 5_000 }).catch(() => button.waitFor({ state: 'detached' }));
}

test('while the service is away its figures stay and its actions wait, until it is back', async () => {
  const world = await startWorld();
  await addSite(world, 'acme');
  const page = await openPortfolio(world);
  const site = page.getByRole('button', { name: 'Open acme (acme.example)' });
  const refresh = page.getByRole('button', { name: 'Refresh portfolio' });
  await site.waitFor();

  await world.service.stop();
  await page.getByText('The Drumel daemon is not answering.', { exact: true }).waitFor();
  await page.getByText(/run `npm --prefix \S+ run --silent drumel -- doctor` in a terminal/).waitFor();
  await page.getByText(/^From .*, just now$/).waitFor();
  await page.getByRole('button', { name: 'Spend unknown' }).waitFor();
  await page.getByRole('button', { name: 'Service off' }).waitFor();
  expect([await site.isEnabled(), await refresh.isEnabled()]).toEqual([true, false]);
  await page.getByRole('button', { name: 'Add Site' }).click();
  await typeSite(page, 'Late', 'late.example');

  await world.restart();
  await retry(page);
  await page.getByRole('alert').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Service on' }).waitFor();
  expect(await refresh.isEnabled()).toBe(true);
  expect(await page.locator('[data-offline-paused], [data-offline-title]').count()).toBe(0);
  await addSite(world, 'new');
  await page.getByText('new.example').waitFor();
  expect(await page.getByLabel('Site Name').inputValue()).toBe('Late');
  expect((await world.call('sites.list')).sites).toHaveLength(2);
});

test('an action that the service left under way can be taken again once it is back', async () => {
  const world = await startWorld();
  await addSite(world, 'acme');
  const page = await openPortfolio(world);
  await page.getByRole('button', { name: 'Add Site' }).click();
  const { dispatcher } = world.service;
  const dispatch = dispatcher.dispatch.bind(dispatcher);
  vi.spyOn(dispatcher, 'dispatch').mockImplementation((method, ...request) =>
    method === 'sites.create' ? new Promise(() => {}) : dispatch(method, ...request),
  );
  await typeSite(page, 'Late', 'late.example');
  await page.getByRole('button', { name: 'Adding…' }).waitFor();

  await world.restart();
  await retry(page);
  await page.getByRole('alert').filter({ hasText: 'not answering' }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Create Site' }).click();
  await page.getByText('Added "Late"').waitFor();
});

test('a service that hangs is told of, also to whoever is far down', async () => {
  const world = await startWorld();
  await addSite(world, 'acme');
  const impatient = { firstAnswerMs: 1_000, pulseMs: 1_000 };
  const { page, close } = await openPage({ dataDir: world.dataDir, autoSpawn: false, ...impatient });
  onTestFinished(close);
  await page.getByRole('button', { name: 'Site', exact: true }).click();
  await page.getByRole('table', { name: 'Next actions' }).scrollIntoViewIfNeeded();
  expect(await page.getByRole('main').evaluate((main) => main.scrollTop)).toBeGreaterThan(200);

  const hanging = vi.spyOn(world.service.dispatcher, 'dispatch').mockReturnValue(new Promise(() => {}));
  const panel = page.getByRole('alert').filter({ hasText: 'The Drumel daemon is not answering.' });
  await panel.waitFor();
  expect((await panel.boundingBox())!.y).toBeGreaterThanOrEqual(44);
  await page.getByRole('button', { name: 'Service off' }).waitFor();
  hanging.mockRestore();
  await page.getByRole('button', { name: 'Service on' }).waitFor();
});

test('a link, a notification and the address open a place, and show the record they name', async () => {
  const world = await startWorld();
  const { site } = await addSite(world, 'acme');
  const link = `drumel://site/${site.site_uid}/check/ga4`;
  const { page, close } = await openPage({ dataDir: world.dataDir, autoSpawn: false }, [link]);
  onTestFinished(close);
  const addressIs = (hash: string) => page.waitForURL((url) => url.hash === hash);
  await addressIs(`#/site/${site.site_uid}/timeline?focus=check%3Aga4`);

  const { events } = world.service.context;
  events.raise({ type: 'open', target: '#/settings/data_auth?focus=quick-win%3Ahot%20water' });
  await addressIs('#/settings/connections?focus=quick-win%3Ahot%20water');

  // A record that is drawn late, in a part of the screen that is closed.
  const late = '<details><summary>More</summary><p data-focus="quick-win:hot water">There</p></details>';
  await page.evaluate(`document.getElementById('main-content').insertAdjacentHTML('beforeend', '${late}')`);
  await page.locator('[data-focus-hit]:focus', { hasText: 'There' }).waitFor();

  const steps = await page.evaluate('history.length');
  await page.getByRole('button', { name: 'Prospects' }).click();
  await addressIs('#/prospects');
  expect(await page.evaluate('history.length')).toBe(steps);

  // The address changes while the window still draws what was pressed.
  await page.getByRole('button', { name: /^Portfolio/ }).evaluate((button) => {
    (button as unknown as { click(): void }).click();
    Object.assign(globalThis, { location: '#/settings/alerts' });
  });
  await page.locator('[aria-current=page]', { hasText: 'Settings' }).waitFor();
  await addressIs('#/settings/alerts');
});

test('everything is reached by keyboard, and Escape closes the innermost', async () => {
  const world = await startWorld();
  await addSite(world, 'acme');
  const { site } = await addSite(world, 'bellwren');
  const page = await world.window();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  const addressIs = (hash: string) => page.waitForURL((url) => url.hash === hash);
  const palette = page.getByRole('dialog', { name: 'Command and Verb Palette' });
  const tape = page.getByRole('dialog', { name: 'Agent Activity Tape' });
  await page.getByRole('button', { name: 'Portfolio 2' }).waitFor();

  await press('Control+J');
  await tape.getByText('sites.create').first().waitFor();
  await press('Control+K', 'Escape');
  expect([await palette.count(), await tape.count()]).toEqual([0, 1]);
  // The press began inside.
  await tape.hover();
  await page.mouse.down();
  await page.mouse.move(20, 400);
  await page.mouse.up();
  expect(await tape.count()).toBe(1);
  await press('Escape');
  expect(await tape.count()).toBe(0);

  await press('Control+K');
  await page.keyboard.type('bellwren stats');
  await palette.getByRole('status').getByText('bellwren › Site history').waitFor();
  await press('ArrowDown', 'ArrowUp', 'Enter');
  await addressIs(`#/site/${site.site_uid}/history`);
  await press('Control+\\');
  await page.getByRole('button', { name: 'Expand navigation rail' }).waitFor();
  await press('Alt+ArrowLeft');
  await addressIs('#/inbox');
  await press('Alt+ArrowRight');
  await addressIs(`#/site/${site.site_uid}/history`);
});

test('the theme that is chosen is the one of the next window', async () => {
  const world = await startWorld();
  const first = await world.window();
  await first.getByRole('button', { name: 'Light theme' }).click();
  await first.locator('html[data-theme="light"]').waitFor();
  await expect.poll(async () => (await world.call('settings.get')).theme).toBe('light');
  const next = await world.window();
  await next.locator('html[data-theme="light"]').waitFor();
  // The tip of one choice lies over no other. Pressed is whatever the pointer meets there.
  await next.getByRole('button', { name: 'Light theme' }).hover();
  await next.getByText('Use the light theme').waitFor();
  await next.getByRole('button', { name: 'Dark theme' }).click({ force: true });
  await next.locator('html[data-theme="dark"]').waitFor({ timeout: 10_000 });
});

test('a change is read once for all who show it', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { site } = await addSite(world, 'acme');
  const page = await openPortfolio(world);
  await page.getByRole('button', { name: 'Open acme (acme.example)' }).waitFor();
  const asked = vi.spyOn(DaemonConnector.prototype, 'call');
  onTestFinished(() => asked.mockRestore());
  await world.call('sites.update', { siteUid: site.site_uid, name: 'Acme Dental' });
  await page.getByRole('button', { name: 'Open Acme Dental' }).waitFor();
  const methods = ['daemon.status', 'inbox.list', 'portfolio.list', 'sites.health', 'sites.list'];
  const called = () => {
    const all = asked.mock.calls.map(([method]) => method).sort();
    // The browser fetches the site's picture whenever it comes to it.
    return all.filter((method) => method !== 'sites.favicon');
  };
  await expect.poll(called).toEqual(methods);
  // Nothing more follows.
  await page.waitForTimeout(500);
  expect(called()).toEqual(methods);
});

test('a screen that can not be shown leaves the rest of the window standing, and can be tried again', async () => {
  const page = await (await startWorld()).window();
  await page.getByRole('heading', { name: 'Welcome' }).waitFor();
  await page.route(/setup-screen.*js$/, (route) => route.abort());
  await page.reload();
  await page.getByText('This screen could not be shown').waitFor();
  await page.getByRole('button', { name: /^Portfolio/ }).waitFor();
  await page.unroute(/setup-screen.*js$/);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByRole('heading', { name: 'Welcome' }).waitFor();
});
