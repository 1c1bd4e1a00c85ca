/*
 * Takes one publish target through its life on the settings screen: a form that can't be saved
 * yet, a refused save, a good save and the deletion. The page does the work, and
 * `publishTargets.list` then shows what was really stored. The steps build on each other, since
 * the name and site chosen at the start must outlast a change of provider and a refusal.
 */
import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test('a publish target is added for one site, in the words of its provider, and deleted again', async () => {
  const { call, window } = await startWorld();
  const about = { slug: 'harbour', name: 'Harbour Plumbing', domain: 'harbour.example', url: '' };
  const { site } = await call('sites.create', about);
  const page = await window();
  await page.evaluate(`location.hash = '#/settings/publishing'`);
  await page.getByText('No publish target is set up.').waitFor();
  const save = page.getByRole('button', { name: 'Save publish target' });
  const name = page.getByLabel('Name', { exact: true });
  // The spaces are there on purpose: they stay in the field while the form is open, and the saved
  // name is "Files".
  await name.fill(' Files ');
  await page.getByLabel('Client site').selectOption('Harbour Plumbing');
  await page.getByLabel('Cloudflare account ID').fill('abc');
  // Blanks alone don't count as a project name, so saving stays off.
  await page.getByLabel('Pages project name').fill('  ');
  expect(await save.isDisabled()).toBe(true);

  // Another provider brings other fields, while the name and site are not filled in again.
  await page.getByLabel('Provider').selectOption('SFTP');
  await page.getByLabel('Host').fill('files.example');
  await page.getByLabel('User name').fill('reports');
  await page.getByLabel('Folder on the server').fill('/var/www/reports');
  await page.getByLabel('Public address of that folder').fill('reports.example');
  const key = page.getByLabel('Private key file (optional)');
  // The field takes the path of a key file and not the key, so it is readable text.
  expect(await key.getAttribute('type')).toBe('text');
  await key.fill('/home/ann/.ssh/reports');
  await save.click();
  await page.getByText('Give the public address in full').waitFor();
  // A refused save leaves the form as typed, so only the address needs correcting.
  expect(await name.inputValue()).toBe(' Files ');

  await page.getByLabel('Public address of that folder').fill('https://reports.example');
  await save.click();
  await page
    .getByText(
      `Saved publish target "Files" for Harbour Plumbing. Only Harbour Plumbing's reports can be published to it.`,
    )
    .waitFor();
  expect([await name.inputValue(), await key.inputValue()]).toEqual(['', '']);
  const [target] = (await call('publishTargets.list')).targets;
  expect(target).toMatchObject({ name: 'Files', kind: 'sftp', hasSecret: true, siteUid: site.site_uid });
  // The key's path counts as a secret: the stored settings leave it out, and the list only tells
  // that there is one.
  expect(target!.config_json).not.toContain('.ssh');
  const row = page.getByRole('row', { name: 'Files' });
  expect(await row.innerText()).toMatch(/sftp\s+Harbour Plumbing\s+Keyring/);
  await page.getByText('1 configured').waitFor();

  await page.getByRole('button', { name: 'Delete target Files' }).click();
  // `exact` tells the confirming button from "Delete target Files" in the row.
  await page.getByRole('button', { name: 'Delete target', exact: true }).press('Enter');
  // Its row is gone, and the keyboard goes on from there.
  await page.getByRole('button', { name: 'Save publish target' }).and(page.locator(':focus')).waitFor();
  await page.getByText('Removed the publish target.').waitFor();
  await page.getByText('No publish target is set up.').waitFor();
});
