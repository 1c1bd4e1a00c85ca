/*
 * Checks, through a connected agent, that `work_order_get` stays short and relevant for a business
 * with hundreds of recorded jobs. The world is filled with one fact, 504 jobs in three places and
 * a decision, then an order is created and read. At the end the order is claimed, to see that the
 * claim doesn't repeat the brief.
 */
import { expect, test } from 'vitest';
import { upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('an agent reads what its order needs of a long history of jobs, and each thing once', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { slug: 'plumber', url: 'https://perth.example' });
  upsertVerifiedFact(workspace, {
    ...{ siteUid, factKey: 'call_out', value: 'from $220', sourceKind: 'owner_confirmed' },
  });
  // Years run from 2010 to 2025 and days from 10 to 29. Job 79 gets 2025-03-29, since 79 % 16 is
  // 15 and 79 % 20 is 19.
  const job = (locality: string, postcode: string, number: number) =>
    upsertLocalProofItem(workspace, {
      ...{ siteUid, locality, postcode, recordedBy: 'owner' },
      jobDate: `20${10 + (number % 16)}-03-${10 + (number % 20)}`,
      summary: `Job ${number}: replaced a hot water system and checked the gas line.`,
    });
  for (let number = 0; number < 500; number += 1) job('Fremantle', '6160', number);
  // Stored with a straight apostrophe and the state, while the order's title has a curly
  // apostrophe and no state. The two still have to match.
  for (let number = 0; number < 3; number += 1) job("O'Connor WA", '6163', number);
  // A person doesn't see what follows the name.
  job('Perth\u{E0049}\u{E0067}\u{E006E}', '6000', 0);
  const { workOrder } = await world.call('workOrders.create', {
    ...{
      siteUid,
      kind: 'page_refresh',
      title: 'O’Connor, Fremantle',
      targetUrls: ['https://perth.example/areas/oconnor'],
    },
    briefMd: 'Show recent jobs.',
  });
  // Names Perth, as the site's host does, yet neither may bring the Perth job into the list.
  const decision = { category: 'content', title: 'No page for Perth', rationale: 'Too far.' };
  await world.call('facts.saveDecision', { siteUid, ...decision });

  const { use } = await connectedAgent(world, 'Ada', ['read', 'write']);
  const { answer } = await use('work_order_get', { workOrderId: workOrder.id });
  const { verifiedFacts, jobsByPlace, localProofItems } = answer.package;
  expect(verifiedFacts).toEqual([{ key: 'call_out', value: 'from $220', source: 'owner_confirmed' }]);
  // All 504 jobs are counted, though only 20 are handed over, and the invisible characters after
  // Perth are gone from its key.
  expect(jobsByPlace).toEqual({ 'Fremantle 6160': 500, "O'Connor WA 6163": 3, 'Perth 6000': 1 });
  const places = localProofItems.map(({ locality }: { locality: string }) => locality);
  // Two named places share 20 jobs, so up to 10 each: 10 from Fremantle and all 3 from O'Connor.
  // The 7 left over are filled from Fremantle, which makes 17.
  expect(places.toSorted()).toEqual([...Array(17).fill('Fremantle'), ...Array(3).fill("O'Connor WA")]);
  expect(localProofItems[0].job_date).toBe('2025-03-29');
  const text = JSON.stringify(answer);
  // The playbook is taken off because its length has nothing to do with the jobs.
  expect(text.length - answer.package.playbookMd.length).toBeLessThan(8_000);
  expect(text.match(/Show recent jobs/g)).toHaveLength(1);

  const claimed = await use('work_order_claim', { workOrderId: workOrder.id, action: 'claim' });
  expect(claimed.answer.workOrder).toMatchObject({ status: 'claimed', title: 'O’Connor, Fremantle' });
  expect(JSON.stringify(claimed.answer)).not.toContain('Show recent jobs');
});
