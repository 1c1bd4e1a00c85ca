/*
 * Follows a client report from the preview to a file on disk and to a private link. `openReports`
 * starts the seeded agency and opens one site's reports, and both tests go on from there. The
 * first compares the window's preview with the service's HTML, then works through the note and the
 * exports. The second publishes to a storage target. In it, changes made through `world.call`
 * while the page is open must show there without a reload.
 */
import { readFileSync, rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { StandInStorage } from './world/publishing/storage.ts';
import { startWorld } from './world/world.ts';

/** The reports of a site of the seeded agency, in the window. */
async function openReports(siteSlug: string) {
  const world = await startWorld({ seeded: true });
  const { sites } = await world.call('sites.list', {});
  // The slug must belong to a seeded site; with another one this line throws.
  const { site_uid: siteUid } = sites.find(({ slug }) => slug === siteSlug)!;
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/reports'`);
  await page.getByRole('article', { name: 'Client report preview' }).waitFor();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  return { world, siteUid, page, button };
}

test("a month's report is looked at, annotated, exported and printed", async () => {
  const { world, siteUid, page, button } = await openReports('tidewell-plumbing');
  const sheet = page.getByRole('article', { name: 'Client report preview' });
  // The sheet's words are put together in the window, and the file's in the service.
  const { html } = await world.call('reports.preview', { siteUid });
  // An expression for the page to evaluate: the service's HTML travels as a JSON string and is
  // parsed there into a separate document, which can be queried like the preview.
  const file = `new DOMParser().parseFromString(${JSON.stringify(html)}, 'text/html')`;
  // Said to the owner only: the client reads the change itself.
  const alsoTold = ' When exported, this report also tells what came of 1 earlier change.';
  // Trimmed for the search only. The leading space is needed below, where the sentence is cut out
  // of the sheet's text before comparing.
  await sheet.getByText(alsoTold.trim()).waitFor();
  // The texts must match to the character. A part without the extra sentence passes through
  // `replace` unchanged.
  for (const part of ['.paper-head', '.enquiries', '.visits']) {
    const words = await page.evaluate(`${file}.querySelector('${part}').textContent`);
    expect((await sheet.locator(part).textContent())!.replace(alsoTold, '')).toBe(words);
  }
  // The window would refuse a line's length if it came with the markup.
  expect(await sheet.locator('.length').last().getAttribute('style')).toMatch(/--of: ?[\d.]+/);

  const month = page.getByLabel('Month', { exact: true });
  const shown = await month.inputValue();
  const note = page.getByRole('region', { name: 'Note for this report' }).getByRole('textbox');
  await note.fill('Emergency calls did it.');
  await page.getByText('Not saved: exports leave it out').waitFor();
  // Another month would drop the unsaved note, so the window asks first. Staying must keep both
  // the month and the text.
  await month.fill('2026-10');
  await button('Keep editing').click();
  expect([await month.inputValue(), await note.inputValue()]).toEqual([shown, 'Emergency calls did it.']);
  // The draft has to outlive a change of tab too, though it isn't saved yet.
  await page.getByRole('tab', { name: 'Timeline' }).click();
  await page.getByRole('tab', { name: 'Reports' }).click();
  await expect.poll(() => note.inputValue()).toBe('Emergency calls did it.');
  await button('Save note').click();
  await page.getByText(/^Note saved for/).waitFor();

  await button('Save as PDF').click();
  await page.getByText(/^Report saved as PDF: /).waitFor();
  const [latest] = (await world.call('reports.list', { siteUid })).exports;
  // Saving as PDF also leaves an HTML file, and the saved note is in it.
  expect(readFileSync(latest!.html_path, 'utf8')).toContain('Emergency calls did it.');
  // A PDF is binary, and `latin1` turns each byte into one character, so the opening bytes can be
  // compared as text.
  expect(readFileSync(latest!.pdf_path!, 'latin1')).toMatch(/^%PDF-/);

  // The export's file is deleted but its row remains, and from that row it can be made again.
  rmSync(latest!.html_path);
  await button('Export this month for every client').click();
  await page.getByText(/: \d+ exported, \d+ skipped\. Folder: /).waitFor();
  const earlier = page.getByRole('table', { name: 'Earlier report exports' });
  // The export for every client may add rows, so this one is found by its path and not by its
  // position.
  const again = earlier.getByRole('row').filter({ hasText: latest!.html_path }).getByRole('button').first();
  await again.click();
  await page.getByText(/ exported again as HTML: /).waitFor();
});

test('a report is published as it was checked, unless its branding has changed since, and taken down again', async () => {
  const { world, siteUid, page, button } = await openReports('marlow-street-dental');
  await page.getByText('No publish target is set up for this site.').waitFor();
  await page.getByText('No live links for this site.').waitFor();
  const { settings: config, keys, objects } = new StandInStorage(world.internet);
  // The access keys travel as one JSON string in `secret`, apart from the settings in `config`.
  const target = { name: 'Storage', kind: 's3_compatible', config, secret: JSON.stringify(keys) } as const;
  await world.call('publishTargets.save', { ...target, siteUid });

  await page.getByLabel('Publish target').selectOption('Storage (S3-compatible storage)');
  await button('Check before publishing').click();
  await button('Publish').waitFor();
  // The check prepares a file locally, and nothing reaches the storage before Publish is pressed.
  expect(objects.size).toBe(0);
  const branding = { enabled: true, agencyName: 'Saltbush' };
  await world.call('reports.saveBranding', { siteUid, branding });
  // What was checked no longer matches the branding, so the offer to publish is withdrawn.
  await button('Publish').waitFor({ state: 'detached' });

  // The fifteenth falls inside any month, so the note belongs to the report shown: 2026-03 gives
  // 2026-03-15.
  const date = `${await page.getByLabel('Month', { exact: true }).inputValue()}-15`;
  const note = { siteUid, date, text: 'Owes us money' };
  const { annotation } = await world.call('annotations.save', { ...note, clientVisible: true });
  await button('Export HTML').click();
  await page.getByText('Checks the saved HTML for this month.').waitFor();
  // Hiding the note makes the file just exported out of date. The page must notice and offer a
  // fresh one, or the hidden words would be published.
  await world.call('annotations.save', { id: annotation.id, clientVisible: false });
  await page.getByText('Checking creates a fresh local HTML file for this month.').waitFor();

  await button('Check before publishing').click();
  await button('Publish').click();
  await page.getByText(/^Published as a private link: /).waitFor();
  const links = page.getByRole('region', { name: 'Private links' });
  // The stored content is what a client would get: it has the new branding and not the hidden
  // note.
  const [published] = [...objects.values()].map(({ content }) => content.toString());
  expect(published).toContain('Saltbush');
  expect(published).not.toContain(note.text);
  await links.getByRole('button', { name: 'Unpublish' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Unpublish' }).click();
  await links.getByText('No live links for this site.').waitFor();
  // Unpublishing removes the object from the storage as well as the link from the list.
  expect(objects.size).toBe(0);
});
