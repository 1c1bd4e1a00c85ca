import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from './support/temporary-folder.ts';
import { startWorld } from './world/world.ts';

const passphrase = 'seven words that only the owner knows';
const sample = join(import.meta.dirname, '../packages/daemon/legacy-import/sample');

test('the data is backed up by hand and by night, and an old portfolio comes in, all in Settings', async () => {
  const world = await startWorld({ dueTasks: [] });
  await world.call('sites.create', {
    slug: 'bell',
    name: 'Bellwren Early Learning',
    domain: 'bellwren.example',
    url: '',
  });
  const folder = join(temporaryFolder(), 'backups');
  mkdirSync(folder);
  const page = await world.window();
  await page.evaluate("location.hash = '#/settings/data'");

  const nightly = page.getByRole('region', { name: 'Nightly Backup' });
  await nightly.getByLabel('Back up every night').check();
  await nightly.getByText('Not running: No folder is chosen.').waitFor();
  await nightly.getByLabel('Folder (outside').fill(folder);
  await nightly.getByLabel('Passphrase (at least').fill(passphrase);
  await nightly.getByRole('button', { name: 'Save schedule' }).click();
  await nightly.getByText('Saved.').waitFor();
  expect(await world.call('backup.schedule')).toMatchObject({ blockedReason: null, settings: { folder } });

  await page.getByLabel('Backup File Path').fill(join(folder, 'by-hand.drumel-backup'));
  const field = page.getByLabel('Encryption Passphrase');
  await field.fill('short');
  const write = page.getByRole('button', { name: 'Export Encrypted Backup' });
  await write.click();
  await page.getByText('a passphrase of at least 8 characters.').waitFor();
  await field.fill(passphrase);
  await write.click();
  await page.getByText('Exported encrypted backup (').waitFor();
  expect([await field.inputValue(), readdirSync(folder)]).toEqual(['', ['by-hand.drumel-backup']]);

  await field.fill(passphrase);
  await write.click();
  await page.getByText('"by-hand-2.drumel-backup" is free').waitFor();
  expect(await field.getAttribute('type')).toBe('password');
  await field.press('Tab');
  await page.keyboard.press('Enter');
  expect([await field.getAttribute('type'), await field.inputValue()]).toEqual(['text', passphrase]);
  await field.fill('seven words that nobody knows');
  await page.getByRole('button', { name: 'Restore Archive' }).click();
  await page.getByRole('button', { name: 'Restore to a new folder' }).click();
  await page.getByText('Backup restore did not finish.').waitFor();
  expect(await field.inputValue()).toBe('seven words that nobody knows');
  await field.fill(passphrase);
  await page.getByRole('button', { name: 'Restore Archive' }).click();
  await page.getByRole('button', { name: 'Restore to a new folder' }).click();
  await page.getByRole('button', { name: 'Copy command' }).waitFor();
  expect(await page.getByRole('code').textContent()).toMatch(/restore activate \S+ --data-dir \S+[^.]$/);
  await field.fill(passphrase);
  await page.getByRole('button', { name: 'Verify Archive' }).click();
  await page.evaluate("location.hash = '#/settings/spend'");
  await page.getByText('Backup verified cleanly').waitFor();
  await page.evaluate("location.hash = '#/settings/data'");
  await page.getByText('Backup verified cleanly').waitFor({ state: 'detached' });

  await page.getByLabel('Legacy SEO Root Directory').fill(`"${sample}"`);
  const run = page.getByRole('button', { name: 'Run the import' });
  expect(await run.isDisabled()).toBe(true);
  await page.getByRole('button', { name: 'Preview the import' }).click();
  await page.getByLabel('Update Bellwren Early Learning from the old portfolio').check();
  await run.click();
  await page.getByText('No other site already here is changed.').waitFor();
  await page.getByRole('button', { name: 'Import', exact: true }).click();
  await page.getByText('Imported 2 new sites, updated 1 and left 0 as they were').waitFor();
});
