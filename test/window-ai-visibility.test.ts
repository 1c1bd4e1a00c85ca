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

test('searches are paid for once their price is confirmed, and their results collected for nothing; so are answers', async () => {
  const world = await startWorld({ seeded: true });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { site_uid: siteUid } = getSiteBySlug(world.service.context.stores.workspace, 'tidewell-plumbing')!;
  // As before anybody has bought an answer.
  world.service.context.stores.dfs.db.exec(
    `UPDATE dfs_dispatch_intents SET context_json = json_set(context_json, '$.isCostProofRun', json('false'))
     WHERE action = 'llm_visibility'`,
  );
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

  await page.getByRole('button', { name: 'Plan a run (priced first, US$0)' }).click();
  await page
    .getByLabel(/^Locality-Aware Prompts/)
    .fill(' Who fixes taps?\n\nWho fixes drains?\nWho fixes roofs?');
  await page.getByRole('button', { name: 'Price a 2-prompt cost check (US$0)' }).click();
  const proof = page.getByRole('region', { name: 'Confirm paid run: 2-prompt cost proof' });
  await proof.waitFor();
  await page
    .getByLabel(/^Locality-Aware Prompts/)
    .fill('Who fixes taps?\nWho fixes drains?\nWho fixes roofs?');
  await proof.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Price a 2-prompt cost check (US$0)' }).click();
  await proof.getByRole('button', { name: /^Confirm and spend/ }).click();
  await page.getByText(/^Cost check \(2 prompts\) sent \(4 task\(s\), charged US\$/).waitFor();
  expect(provider.book).toHaveLength(bought + 4);
  await page.getByRole('button', { name: 'Dry-Run 3× Batch Cost (US$0)' }).click();
  await page.getByRole('region', { name: 'Confirm paid run: N=3 AI visibility batch' }).waitFor();

  await page.getByRole('button', { name: 'Add a Claude or Perplexity answer (US$0)' }).click();
  await page.getByLabel('Prompt Asked').fill('Who fixes taps?');
  await page.getByLabel('The full answer (kept as evidence)').fill('Ask Tidewell Plumbing.');
  await page.getByRole('button', { name: 'Score & Save Manual Evidence (US$0)' }).click();
  await page.getByText(/^Imported Claude \(Manual\) evidence \(.*matched [1-9]/).waitFor();

  const sync = page.getByRole('button', { name: 'Sync Bing Webmaster Tools (US$0)' });
  await sync.click();
  await page.getByText('Bing Webmaster Tools was not synced: add its API key in Settings.').waitFor();
  const listed: Record<string, object[]> = {
    GetUserSites: [{ Url: 'https://tidewell.example/', IsVerified: true }],
    GetRankAndTrafficStats: [{ Date: `/Date(${Date.now()})/`, Clicks: 1234, Impressions: 5000 }],
    GetCrawlStats: [{ Date: `/Date(${Date.now()})/`, InIndex: 4321 }],
  };
  world.internet.host('ssl.bing.com', ({ url }) =>
    Response.json({ d: listed[new URL(url).pathname.split('/').at(-1)!] }),
  );
  await world.call('bing.saveApiKey', { apiKey: 'bing-api-key' });
  await world.call('sites.update', { siteUid, bingSiteUrl: 'https://tidewell.example/' });
  await sync.click();
  await page.getByText('Bing Webmaster Tools synced: 1,234 clicks · 4,321 indexed pages.').waitFor();
  await page.getByText('Bing Webmaster Tools: Linked · Indexed pages: 4,321').waitFor();
});
