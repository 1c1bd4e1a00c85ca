/*
 * Loses one of a workspace's databases and brings the data back through the window alone. The
 * order matters: the backup is made while the service runs, then the service stops, the file is
 * deleted, and only then does the window open and find the damage. Restoring fills a new folder,
 * and a separate confirmed step switches to it.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from './support/temporary-folder.ts';
import { siteIn } from './support/workspace-store.ts';
import { startWorld } from './world/world.ts';

const passphrase = 'seven words that only the owner knows';

test('a workspace that lost a database is restored from its backup in the window', async () => {
  const world = await startWorld({ dueTasks: [] });
  siteIn(world.service.context.stores.workspace, { name: 'Tidewell Plumbing' });
  const outputPath = join(temporaryFolder(), 'today.drumel-backup');
  await world.call('backup.export', { outputPath, passphrase });
  await world.service.stop();
  rmSync(join(world.dataDir, 'gsc.db'));

  const page = await world.window();
  await page.getByRole('heading', { name: 'Drumel cannot open its data' }).waitFor();
  // The test never tells the window this path; it finds the backup and selects it by itself.
  expect(await page.getByRole('radio', { name: `Use ${outputPath}` }).isChecked()).toBe(true);
  const field = page.getByLabel('Backup passphrase');
  const restore = page.getByRole('button', { name: 'Restore into a new folder' });
  await field.fill('another one');
  await restore.click();
  await page.getByText('The passphrase does not open this backup.').waitFor();
  // A wrong passphrase stays in the field, so a slip can be corrected without typing it all again.
  expect(await field.inputValue()).toBe('another one');
  await field.fill(passphrase);
  await restore.click();
  await page.getByText('Sites: Tidewell Plumbing. No agent tokens needed revoking.').waitFor();

  await page.getByRole('button', { name: 'Switch to the restored folder…' }).click();
  await page.getByLabel('To switch to the restored folder, type').fill('switch');
  // `exact` avoids the button with the ellipsis, which only opened this step.
  await page.getByRole('button', { name: 'Switch to the restored folder', exact: true }).click();
  // The data is whole again. Only the service, which this window may not start, is still away.
  await page.getByRole('heading', { name: 'Drumel cannot open its data' }).waitFor({ state: 'detached' });
});
