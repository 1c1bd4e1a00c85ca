/*
 * Builds the specimen page in memory and drives it in a real browser, without a server: every
 * request is answered from the map of built files, under the window's own content policy. The
 * build and the browser are shared by all tests, while the page and the list of problems are new
 * for each. After each test that list must be empty, so a script error or a breach of the policy
 * fails a test that otherwise passed. The tests depend on the wording and figures of the sample
 * pieces.
 */
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { findBrowser } from '#engine/browser/find-browser.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { unreadableTexts } from './unreadable-texts.ts';

/** What the application allows its window. */
const POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self' data:; font-src 'self'; connect-src 'none'; " +
  "object-src 'none'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'";
/**
 * The .invalid ending is reserved and never resolves, so a request that slipped past the route
 * could reach no real host.
 */
const ORIGIN = 'https://drumel.invalid';
const TYPES: Record<string, string> = { html: 'text/html', js: 'text/javascript', css: 'text/css' };

let browser: Browser;
let page: Page;
let problems: string[];
const files = new Map<string, string | Uint8Array>();

beforeAll(async () => {
  // With write off, the result is returned and the disk stays untouched.
  const built = await build({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    build: { write: false, rolldownOptions: { input: join(import.meta.dirname, '../pieces.html') } },
  });
  for (const file of (built as Rolldown.RolldownOutput).output) {
    // Chunks carry their text in code, other files in source. The leading slash makes the key
    // equal to the pathname of a request.
    files.set(`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source);
  }
  browser = await chromium.launch({ executablePath: findBrowser({ name: PRODUCT_NAME }) });
});
afterAll(() => browser.close());

beforeEach(async () => {
  page = await browser.newPage({ viewport: { width: 1440, height: 900 }, reducedMotion: 'reduce' });
  problems = [];
  // The listeners and the route are set before the page is opened, or errors and requests of the
  // first load would be missed.
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()));
  page.on('pageerror', (error) => problems.push(error.message));
  await page.route('**/*', (route) => {
    const { pathname } = new URL(route.request().url());
    const body = files.get(pathname);
    // An empty answer and not a 404, which the browser would log as an error and so fail the test.
    if (body === undefined) return route.fulfill({ status: 204 });
    // Whatever isn't HTML, a script or a stylesheet is served as a font.
    const type = TYPES[pathname.split('.').at(-1)!] ?? 'font/woff2';
    const headers = { 'Content-Security-Policy': POLICY, 'Content-Type': type };
    return route.fulfill({ body: typeof body === 'string' ? body : Buffer.from(body), headers });
  });
  await page.goto(`${ORIGIN}/pieces.html`);
});
afterEach(async () => {
  expect(problems).toEqual([]);
  await page.close();
});

/**
 * Without exact, a name matches as part of a longer one and in any case: "Site" would also find
 * "Add Site" and "3,000 sites".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};

test.each(['Light', 'Dark'])('every text can be read in the palette %s, set in Inter', async (palette) => {
  await button(palette).click();
  // The function is sent to the page as source text, so it can use nothing from the scope of its
  // module.
  expect(await page.evaluate(unreadableTexts)).toEqual([]);
  expect(await page.evaluate(() => document.fonts.check('13px "Inter Variable"'))).toBe(true);
});

test('a confirmation backs out unless the phrase was typed', async () => {
  const dialog = page.getByRole('alertdialog', { name: 'Remove “Saltpan Lane Catering”?' });
  const phrase = dialog.getByRole('textbox', { name: 'To confirm, type saltpanlane.com.au' });
  const remove = dialog.getByRole('button', { name: 'Remove the site' });
  const opener = button('Remove site…');

  await opener.focus();
  // The first Enter opens the dialog. The focus starts on the button that keeps the site, so the
  // second one backs out.
  await press('Enter', 'Enter');
  await page.getByText('The site was kept.').waitFor();
  expect(await dialog.count()).toBe(0);
  expect(await opener.evaluate((element) => element === document.activeElement)).toBe(true);

  await press('Enter');
  // The phrase is compared with its case: the capital S keeps the button disabled, and Enter in
  // the field confirms nothing.
  await phrase.fill('Saltpanlane.com.au');
  await press('Enter');
  expect(await remove.isDisabled()).toBe(true);

  // A press that began inside, such as a selection of text, is no press beside the dialog.
  await phrase.hover();
  await page.mouse.down();
  await page.mouse.move(10, 10);
  await page.mouse.up();
  expect(await dialog.isVisible()).toBe(true);
  await page.mouse.click(10, 10);
  expect(await dialog.count()).toBe(0);

  // The second question answers the first one.
  await opener.evaluate((element: HTMLElement) => [element.click(), element.click()]);
  await page.getByText('The site was kept.').waitFor();
  expect(await phrase.inputValue()).toBe('');
  // Spaces around the phrase don't count.
  await phrase.fill('  saltpanlane.com.au ');
  await press('Enter');
  await page.getByText('The site is gone.').waitFor();
});

test('the keyboard stays in an open dialog, and Escape closes the innermost', async () => {
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await button('Remove site…').click();
  expect(await focused()).toBe('Keep the site');
  await press('Tab');
  // The phrase field has the focus, and an input has no text content. The button that removes is
  // skipped, being disabled until the phrase is right.
  expect(await focused()).toBe('');
  await press('Shift+Tab');
  expect(await focused()).toBe('Keep the site');
  await press('Escape');
  expect(await focused()).toBe('Remove site…');

  await button('Where from?').click();
  // Tab goes from the trigger into the popover, and Enter on its button opens the dialog over it.
  // The first Escape then closes the dialog alone, the second the popover.
  await press('Tab', 'Enter');
  expect(await focused()).toBe('Keep the site');
  await press('Escape');
  expect(await focused()).toBe('Remove its site…');
  await press('Escape');
  expect(await focused()).toBe('Where from?');
});

test('tabs move with the arrow keys', async () => {
  await page.getByRole('tab', { name: 'Open 12' }).focus();
  // From the first tab the left arrow wraps round to the last. Two steps right then pass Open and
  // end at Snoozed.
  await press('ArrowLeft');
  await page.getByRole('tabpanel', { name: 'Dismissed 1,021' }).waitFor();
  await press('ArrowRight', 'ArrowRight');
  await page.getByText('The snoozed entries').waitFor();
});

test('a tip shows to the pointer and to the keyboard, a cut text in full', async () => {
  const reason = 'Data has stopped, so this can be snoozed but not dismissed.';
  const tip = page.locator('[aria-hidden]', { hasText: reason });
  const blocked = page.getByRole('button', { name: 'Dismiss', disabled: true });
  await blocked.hover();
  await tip.waitFor();
  await page.mouse.move(0, 0);
  await tip.waitFor({ state: 'detached' });
  // This button comes just before the blocked one, so a single Tab lands there. A button that is
  // disabled with a reason must stay reachable by keyboard, or its reason could not be read.
  await button('Review Verdict').focus();
  await press('Tab');
  await tip.waitFor();

  // At this width the long name no longer fits and is cut, which is when it gets a tip.
  await page.setViewportSize({ width: 560, height: 900 });
  const long = 'Upper Tarrabool Equine and Large Animal Veterinary Hospital';
  await page.getByText(long).hover();
  await page.locator('[aria-hidden]', { hasText: long }).waitFor();
});

test('what slides under a pointer that rests shows its tip only once the pointer moves', async () => {
  const tip = page.locator('[aria-hidden]', { hasText: 'this can be snoozed but not dismissed.' });
  const blocked = page.getByRole('button', { name: 'Dismiss', disabled: true });
  await blocked.scrollIntoViewIfNeeded();
  const { x, y } = (await blocked.boundingBox())!;
  // The pointer rests 95 pixels above the button's top edge. Scrolling by 100 moves that edge to 5
  // pixels above the pointer, which is now over the button without having moved.
  await page.mouse.move(x + 5, y - 95);
  await page.mouse.wheel(0, 100);
  await blocked.and(page.locator(':hover')).waitFor();
  // Longer than a tip takes
  await page.waitForTimeout(800);
  expect(await tip.count()).toBe(0);
  await page.mouse.move(x + 6, y - 95);
  await tip.waitFor();
});

test('a table of thousands draws its cells when they come into view, but has every row for links', async () => {
  const table = page.getByRole('table', { name: 'Sites' });
  // Sorted by name in descending order, Client 7 lies far below the first screen.
  await button('3,000 sites').click();
  await button('Site').click();
  await table
    .getByRole('columnheader', { name: 'Site' })
    .and(page.locator('[aria-sort="descending"]'))
    .waitFor();

  const far = page.locator('[data-focus="Client 7"]');
  // The row is there for a link to find, but its cells stay empty until it is scrolled near. The
  // header must then still stand at the top of the window.
  expect(await far.textContent()).toBe('');
  await far.scrollIntoViewIfNeeded();
  await far.getByText('Client 7').waitFor();
  expect((await table.locator('thead').boundingBox())?.y).toBe(0);
});

test('the arrow keys read a chart aloud, Enter pins a day, and Escape lets go of it', async () => {
  const plot = page.getByRole('group', { name: /^Non-brand clicks timeline/ });
  const spoken = plot.locator('xpath=following-sibling::*[@aria-live]');
  // The live region may change a moment after the key, so its text is polled until it matches in
  // full.
  const reads = async (key: string, text: string) => {
    await press(key);
    await expect.poll(() => spoken.textContent()).toBe(text);
  };
  await plot.focus();
  // With no day chosen yet, the first arrow key goes to the last day. Both its figures are null in
  // the sample, and are read as unknown and not as zero.
  await reads('ArrowRight', '8 Dec 2026: non-brand clicks unknown, GA4 organic sessions unknown.');
  await press('ArrowLeft');
  await reads('ArrowLeft', '6 Dec 2026: non-brand clicks 47, GA4 organic sessions 31.');
  await reads(
    'Enter',
    'Pinned 6 Dec 2026: non-brand clicks 47, GA4 organic sessions 31. Move to another point to compare.',
  );
  // The changes are measured from the pinned day: 55 − 47 = +8 clicks and 36 − 31 = +5 sessions.
  await reads('ArrowLeft', '5 Dec 2026: non-brand clicks 55, change +8, GA4 organic sessions 36, change +5.');
  await page.getByText('Change from 6 Dec 2026').waitFor();
  // The text is taken before the key is pressed, so this expects that Shift+Home changes nothing.
  await reads('Shift+Home', await spoken.textContent().then(String));
  await reads('Escape', '');
  expect(await page.getByText('Change from 6 Dec 2026').count()).toBe(0);

  // The label belongs to the sample release "Emergency page rewrite", which the comparison must
  // then have selected.
  await page.locator('svg text', { hasText: '+17.8%' }).click();
  const comparison = page.getByRole('region', { name: 'Release comparison' });
  expect(await comparison.getByRole('combobox').locator('option:checked').textContent()).toContain(
    'Emergency',
  );
  await button('Release replay').click();
  await page.getByRole('region', { name: 'Release replay' }).getByText('Release day').last().waitFor();
});
