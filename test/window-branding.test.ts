import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test("an agency's identity is checked, confirmed and put on its clients' reports, unless somebody else saved", async () => {
  const world = await startWorld({ seeded: true });
  await world.call('reports.saveBranding', { siteUid: null, branding: null });
  const { sites } = await world.call('sites.list', {});
  const { site_uid: siteUid } = sites.find(({ slug }) => slug === 'tidewell-plumbing')!;
  const page = await world.window();
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await page.evaluate(`location.hash = '#/site/${siteUid}/reports'`);
  await button('Weekly intelligence').click();
  await button('White-label branding').click();
  await page.getByText('No agency branding yet').waitFor();
  await button('Set up agency default').click();

  await page.getByLabel('Agency name').fill('Pennyfern');
  const logo = (text: string) => ({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(text) });
  const chooser = page.locator('input[type=file]');
  await chooser.setInputFiles(logo('<svg xmlns="http://www.w3.org/2000/svg"><script/></svg>'));
  await page.getByText('White-label SVG logo contains disallowed scripts').waitFor();
  expect(await button('Review changes').isDisabled()).toBe(true);
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4"><path d="M0 0h4v4z"/></svg>';
  await chooser.setInputFiles(logo(drawing));
  const proof = page.getByRole('region', { name: 'Weekly branding preview' });
  await proof.locator('img').waitFor();
  await proof.getByText('Google clicks', { exact: true }).waitFor();

  await button('Review changes').click();
  await page.getByRole('alertdialog').getByText(`${sites.length} sites`).waitFor();
  await button('Save agency default').click();
  const sheet = page.getByRole('article', { name: 'Weekly intelligence report' });
  await sheet.getByText('Pennyfern', { exact: true }).waitFor();
  await page.getByText(`Agency default saved for ${sites.length} sites and new pitches.`).waitFor();

  await button('White-label branding').click();
  await button('Custom').click();
  await page.getByLabel('Agency name').fill('Tidewell');
  await world.call('reports.saveBranding', { siteUid, branding: { enabled: false, agencyName: '' } });
  await page.getByText('The saved settings changed.').waitFor();
  expect(await button('Review changes').isDisabled()).toBe(true);
  await button('Back to reports').click();
  await button('Discard changes').click();
  await sheet.waitFor();
  expect(await sheet.getByText('Pennyfern').count()).toBe(0);
});
