import { expect, test } from 'vitest';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { StandInDataForSeo } from './world/dataforseo/dataforseo.ts';
import { startWorld } from './world/world.ts';

test('saved answers are compared question by question, and can be read', async () => {
  const world = await startWorld({ seeded: true });
  const { workspace } = world.service.context.stores;
  const { site_uid: siteUid } = getSiteBySlug(workspace, 'tidewell-plumbing')!;
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/ai'`);

  const history = page.getByRole('region', { name: 'Citation history' });
  await history.getByText('4 of 4 comparable · Saved answers only').waitFor();
  await history.getByRole('button', { name: /Gemini.*emergency plumber/ }).click();
  await history.getByRole('heading', { name: 'Who is a reliable emergency plumber in Geelong?' }).waitFor();
  await history.getByRole('button', { name: 'Inspect saved samples' }).click();
  await history.getByRole('button', { name: 'Read latest answer 2' }).click();
  await history.getByRole('region', { name: 'Saved answer' }).getByText('People often recommend').waitFor();
  await history.getByRole('button', { name: 'Read previous answer 1' }).click();
  await history.getByRole('button', { name: 'Read latest answer 2' }).waitFor();

  const answers = page.getByRole('region', { name: 'AI visibility in ChatGPT and Gemini' });
  await answers.getByRole('button', { name: /^Inspect Answer for “Which plumber.*\(ChatGPT\)/ }).click();
  await answers.getByText('Raw Answer Evidence · ChatGPT').waitFor();
  await answers.getByText('People often recommend').waitFor();

  // What comes in later is shown by itself.
  insertVisibilityObservation(workspace, {
    ...{ siteUid, batchId: 'new', engine: 'claude', source: 'manual', locationCode: 2036 },
    ...{ prompt: 'Who fixes taps?', mentioned: false },
  });
  await history.getByText('4 of 5 comparable').waitFor();
  expect(await history.getByRole('button', { name: /Claude/ }).innerText()).toContain('First check');
  await page.getByRole('table', { name: 'AI crawler access' }).getByText('GPTBot').waitFor();
  await page
    .getByRole('table', { name: 'Search results with an AI Overview' })
    .getByText('#')
    .first()
    .waitFor();
});

test('searches are paid for once their price is confirmed, and their results collected for nothing', async () => {
  const world = await startWorld({ seeded: true });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { site_uid: siteUid } = getSiteBySlug(world.service.context.stores.workspace, 'tidewell-plumbing')!;
  const page = await world.window();
  await page.evaluate(`location.hash = '#/site/${siteUid}/ai'`);

  const priceButton = page.getByRole('button', { name: /^Price a search results and AI Overview check \(/ });
  const panel = page.getByRole('region', {
    name: 'Confirm paid run: Search results and AI Overview check',
  });
  await priceButton.click();
  await panel.getByRole('button', { name: 'Cancel', exact: true }).click();
  await panel.waitFor({ state: 'detached' });
  await priceButton.click();
  await panel.waitFor();
  expect(provider.book).toEqual([]);
  await panel.getByRole('button', { name: /^Confirm and spend up to US\$/ }).click();
  await page
    .getByText(/^Search results and AI Overview check queued · charged US\$0\.\d*[1-9]\d*\.$/)
    .waitFor();
  const { length: bought } = provider.book;
  expect(await priceButton.innerText()).toContain(`(${bought} quer`);

  const collect = page.getByRole('button', { name: 'Collect finished results (US$0)' });
  await collect.click();
  await page.getByText(`Collected ${bought} pending receipt(s) (US$0).`).waitFor();
  expect(provider.book).toHaveLength(bought);
});
