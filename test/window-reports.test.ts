import { readFileSync, rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test("a month's report is looked at, annotated, exported and printed", async () => {
  const world = await startWorld({ seeded: true });
  const { sites } = await world.call('sites.list', {});
  const { site_uid: siteUid } = sites.find(({ slug }) => slug === 'tidewell-plumbing')!;
  const page = await world.window();
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  await page.evaluate(`location.hash = '#/site/${siteUid}/reports'`);
  await page.getByRole('article', { name: 'Client report preview' }).waitFor();

  const month = page.getByLabel('Month', { exact: true });
  const shown = await month.inputValue();
  const note = page.getByRole('region', { name: 'Note for this report' }).getByRole('textbox');
  await note.fill('Emergency calls did it.');
  await month.fill('2026-10');
  await button('Keep editing').click();
  expect([await month.inputValue(), await note.inputValue()]).toEqual([shown, 'Emergency calls did it.']);
  await page.getByRole('tab', { name: 'Timeline' }).click();
  await page.getByRole('tab', { name: 'Reports' }).click();
  await expect.poll(() => note.inputValue()).toBe('Emergency calls did it.');
  await button('Save note').click();
  await page.getByText(/^Note saved for/).waitFor();

  await button('Save as PDF').click();
  await page.getByText(/^Report saved as PDF: /).waitFor();
  const [latest] = (await world.call('reports.list', { siteUid })).exports;
  expect(readFileSync(latest!.html_path, 'utf8')).toContain('Emergency calls did it.');
  expect(readFileSync(latest!.pdf_path!, 'latin1')).toMatch(/^%PDF-/);

  rmSync(latest!.html_path);
  await button('Export this month for every client').click();
  await page.getByText(/: \d+ exported, \d+ skipped\. Folder: /).waitFor();
  const earlier = page.getByRole('table', { name: 'Earlier report exports' });
  const again = earlier.getByRole('row').filter({ hasText: latest!.html_path }).getByRole('button').first();
  await again.click();
  await page.getByText(/ exported again as HTML: /).waitFor();
});
