import { expect, test } from 'vitest';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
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
