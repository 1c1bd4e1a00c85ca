/*
 * Takes one client's weekly report from the screen to a saved file, and checks that the digest
 * written on schedule is the same text. The downloads folder and the clock are arranged first,
 * because both the save and the schedule depend on them.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { weeklyDigests } from '#daemon/reports/weekly-digest/weekly-digests.ts';
import { addDays } from '#shared/calendar-day.ts';
import { askBridge } from './support/ask-bridge.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { startWorld } from './world/world.ts';

test("a client's week is looked at, scheduled and handed on, and the service writes the very same file", async () => {
  const downloads = temporaryFolder();
  writeFileSync(join(downloads, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${downloads}/files"\n`);
  // Has to be set before the world starts, so that downloads are looked up in the temporary folder
  // and not in the user's own.
  vi.stubEnv('XDG_CONFIG_HOME', downloads);
  const world = await startWorld({ seeded: true, dueTasks: [weeklyDigests] });
  const { sites } = await world.call('sites.list', {});
  const { site_uid: siteUid } = sites.find(({ slug }) => slug === 'tidewell-plumbing')!;
  const branding = { enabled: true, agencyName: 'Salt & Sea', accentColor: '#17594a' };
  await world.call('reports.saveBranding', { siteUid, branding });
  // Turned on some weeks ago, so that this week's Monday counts.
  const today = new Date();
  // The digest is turned on with the clock three weeks back, then the clock returns to today
  // before anything is due.
  world.clock.set(addDays(today.toISOString().slice(0, 10), -21));
  await world.call('site.setWeeklyDigest', { siteUid, enabled: true });
  world.clock.set(today);

  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/reports'`);
  await page.getByRole('button', { name: 'Weekly intelligence' }).click();
  const sheet = page.getByRole('article', { name: 'Weekly intelligence report' });
  await sheet.getByText('Salt & Sea').waitFor();
  const border = await sheet.locator('.weekly-brand').getAttribute('style');
  // The chosen colour #17594a in decimal: 17 is 23, 59 is 89 and 4a is 74.
  expect(border).toBe('border-color: rgb(23, 89, 74);');

  await page.getByRole('button', { name: 'Save weekly HTML' }).click();
  const saved = () => readdirSync(join(downloads, 'files'));
  await expect.poll(saved).toHaveLength(1);
  expect(saved()[0]).toMatch(/^weekly-tidewellplumbing\.com\.au-\d{4}-\d\d-\d\d\.html$/);

  await world.call('runs.runDue');
  const schedule = page.getByRole('region', { name: 'Weekly digest' });
  await schedule.getByText('Ready').waitFor();
  const { ask, opened } = await askBridge(world);
  expect(await ask('site.revealWeeklyDigest', { siteUid })).toEqual({ ok: true });
  // Compared as whole texts, so the window and the service can't drift apart in how they write the
  // report.
  expect(readFileSync(opened[0]!, 'utf8')).toBe(readFileSync(join(downloads, 'files', saved()[0]!), 'utf8'));

  await page.getByLabel('Include page paths').click();
  await sheet.getByText('Landing page 1').waitFor({ state: 'detached' });
  await schedule.getByRole('switch').click();
  await schedule.getByText('Off').waitFor();
});
