/*
 * Covers three parts of the window around settings: finding and saving them by keyboard,
 * cancelling a running job, and getting from the Inbox to an old failure. Each test starts its own
 * world with one site. The job tests put their own `crawl` and export functions in the job table,
 * so they decide how a job runs and ends. Changes are also made through `call` and `jobs` beside
 * the page, which has to keep up with them.
 */
import { expect, test } from 'vitest';
import type { JobHelpers } from '#daemon/jobs/job.ts';
import { SECRETS } from '#daemon/secrets/workspace-secrets.ts';
import { jobTable } from './support/job-table.ts';
import { LONGEST_MS } from './support/patience.ts';
import { startWorld } from './world/world.ts';

/** Without one the setup guide would open. */
const SITE = { slug: 'acme', name: 'Acme', domain: 'acme.example', url: '' };

test('settings are found by what they set, and a cap and a key are saved by the keyboard', async () => {
  const { call, secrets, window } = await startWorld();
  await call('sites.create', SITE);
  const page = await window();
  const { keyboard } = page;
  await page.evaluate(`location.hash = '#/settings/about'`);

  const search = page.getByRole('searchbox', { name: 'Find a setting' });
  await search.fill('zebra');
  await page.getByText('No setting matches “zebra”.').waitFor();
  await keyboard.press('Escape');
  await search.fill('dataforseo cap');
  await page.getByText('1 group found').waitFor();
  // With a single group found, Enter in the search opens it.
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Paid data and spend limits' }).waitFor();

  // Amounts are in millionths of a dollar: 123,456 is US$0.123456, shown as US$0.12.
  await call('settings.updateSpendCaps', { runCapMicros: 123_456 });
  const daily = page.getByLabel('Daily limit for all sites');
  await page.getByText('US$0.12/run · US$1.00/day').waitFor();
  // A comma is refused and not guessed at, as it could stand for thousands or for decimals.
  await daily.fill('1,000');
  await keyboard.press('Enter');
  await page.getByText(/^Daily limit for all sites can’t be “1,000”/).waitFor();
  await daily.fill('3.5');
  // Something else is saved while it stands there.
  await call('settings.updateSpendCaps', { runCapMicros: 234_567 });
  // The new run cap must have reached the page before Enter is pressed, or the next step would
  // prove nothing.
  await page.getByText('US$0.23/run · US$1.00/day').waitFor();
  await daily.press('Enter');
  await page.getByText('US$0.23/run · US$3.50/day').waitFor();
  // Saving the daily limit may only change that limit: 3.5 becomes 3,500,000, and the run cap
  // keeps the 234,567 saved meanwhile.
  expect(await call('settings.get')).toMatchObject({
    spend: { runCapMicros: 234_567, dailyCapMicros: 3_500_000 },
  });

  await search.press('Escape');
  await page.getByRole('button', { name: 'Sign-ins and keys' }).click();
  expect(await page.getByText('Updated integer').count()).toBe(0);
  const key = page.locator('[data-focus="pagespeed-key"] input');
  await page.getByText('Not set', { exact: true }).waitFor();
  // The spaces around the key are dropped: it is read back below as `secret-1`.
  await key.fill(' secret-1 ');
  await page.getByRole('button', { name: 'Save PageSpeed Key' }).press('Enter');
  await page.getByText('Set', { exact: true }).waitFor();
  // The keyboard stays on the button after saving, and the field is emptied so the key doesn't
  // stay on the screen.
  expect(await page.evaluate('document.activeElement.innerText')).toBe('Save PageSpeed Key');
  expect(await key.inputValue()).toBe('');
  await key.fill('secret-2');
  // A key is already stored, so a second one asks first. Keeping the old one leaves the new one in
  // the field, ready for another try.
  await keyboard.press('Enter');
  await page.getByRole('button', { name: 'Keep the saved one' }).press('Enter');
  expect(await key.inputValue()).toBe('secret-2');
  expect(await secrets.read(SECRETS.pagespeed)).toBe('secret-1');
  await key.press('Enter');
  await page.getByRole('button', { name: 'Replace it' }).press('Enter');
  // The field empties once the save is through, so the store is read only after that.
  await expect.poll(() => key.inputValue()).toBe('');
  expect(await secrets.read(SECRETS.pagespeed)).toBe('secret-2');
  expect(await page.getByRole('alertdialog').count()).toBe(0);
});

test('a running job shows how far it is, and ends at its next safe point once it is cancelled', async () => {
  const crawl = async (_payload: object, { progress, safePoint }: JobHelpers) => {
    // Counts 1, 2, 3 and then stays at 3, so the job never finishes by itself and the page settles
    // at 3 of 4, or 75%. The loop has no exit of its own: it ends when `safePoint` throws after
    // the cancelling.
    for (let done = 1; ; done = Math.min(done + 1, 3)) {
      progress({ done, total: 4, label: 'Reading pages' });
      // The pause lets the service handle other calls, the cancelling among them, between two
      // rounds.
      await new Promise((resolve) => setTimeout(resolve, 50));
      safePoint();
    }
  };
  const { call, service, window } = await startWorld({ jobKinds: jobTable({ crawl }) });
  await call('sites.create', SITE);
  service.context.jobs.start('crawl', { payload: {} as never, actor: 'owner' });
  const page = await window();
  await page.evaluate(`location.hash = '#/settings/jobs'`);

  await page
    .getByRole('progressbar', { name: /Site crawl progress: 75% · \d of 4 · Reading pages/ })
    .waitFor();
  await page.getByRole('button', { name: 'Cancel the Site crawl job for All sites' }).click();
  await page.getByRole('button', { name: 'Cancel the job' }).click();
  await page.getByText('The job was asked to stop.').waitFor();
  await page.getByText('Cancelled while it ran; what it finished before stopping is kept.').waitFor();
  await page.getByText('Nothing is running or waiting.').waitFor();
});

test('the Inbox leads to a job that failed before the latest fifty', async () => {
  const crawl = async () => ({});
  const exportMonth = async () => {
    throw new Error('The disk is full.');
  };
  const jobKinds = jobTable({ crawl, report_month_export: exportMonth });
  const { call, clock, service, window } = await startWorld({ dueTasks: [], jobKinds });
  await call('sites.create', SITE);
  const { jobs } = service.context;
  // Waits for each job to end before the next starts. The export throws, and the wait has to come
  // back for it as well.
  const run = (kind: 'crawl' | 'report_month_export') =>
    jobs.wait(jobs.start(kind, { payload: {} as never, actor: 'owner' }).job.id, LONGEST_MS);
  await run('report_month_export');
  // Puts the failure clearly before the crawls in time.
  await clock.advance(1_000);
  // Sixty later jobs push the failure out of the latest fifty, so the link has to fetch it
  // specially.
  for (let count = 0; count < 60; count++) await run('crawl');
  const page = await window();
  await page.getByRole('button', { name: /^Review Job: Monthly client reports/ }).click();
  // The row must hold the keyboard's focus, not merely be somewhere in the list.
  await page.locator('tr:focus').getByText('Monthly client reports').waitFor();
});
