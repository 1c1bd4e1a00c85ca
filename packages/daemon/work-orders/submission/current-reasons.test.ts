/*
 * Checks what an owner is asked when several Work Orders wait to change the same fact. `withFees`
 * saves a price list and returns helpers that save it anew and hand in work. Each `asked` reads
 * the submission again, so the same order can answer differently after later saves or
 * cancellations.
 */
import { expect, test } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

async function withFees(fees: string) {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace);
  const save = (value: string) =>
    world.call('facts.upsert', { siteUid, factKey: 'fees', value, sourceKind: 'owner_confirmed' });
  const handIn = async (summary: string) => {
    const order = { siteUid, title: summary, targetUrls: ['/fees'], kind: 'page_refresh' as const };
    const { id } = (await world.call('workOrders.create', order)).workOrder;
    const agent = agentIn(world, summary);
    await agent.call('workOrders.claim', { id, action: 'claim' });
    await agent.call('workOrders.submit', { id, summary, async: false });
    await world.clock.sleep(60_000);
    /** The text to save for the fact, or else what its owner reads. */
    const asked = async () => {
      const { submission } = await world.call('workOrders.submission', { id });
      const reason = submission!.needsInputReasons.at(-1)!;
      // The match is the whole text to save. A reason that says the check is outdated doesn't end
      // that way and comes back unchanged.
      return /fees”: “([^”]+)”\.$/.exec(reason)?.[1] ?? reason;
    };
    return { id, asked };
  };
  await save(fees);
  return { world, save, handIn };
}

test('orders that wait at once put their prices into one fact, and none takes back what was saved since', async () => {
  const { save, handIn } = await withFees('First consult $115, long consult $140, follow up $89');
  const long = await handIn('Long consult $150');
  const first = await handIn('First consult $120');
  expect(await long.asked()).toBe('First consult $115, long consult $150, follow up $89');
  const both = 'First consult $120, long consult $150, follow up $89';
  expect(await first.asked()).toBe(both);
  // The saved list is now the one the first order built upon, so its own question still holds.
  await save(await long.asked());
  expect(await first.asked()).toBe(both);
  await save(both);
  // Its text still has the first consult at $115, and saving it would undo the $120.
  expect(await long.asked()).toBe(
    'The fact “fees” has changed since this Work Order was checked. Have it checked again.',
  );
  await save('First consult $125, long consult $150, follow up $89');
  const followUp = await handIn('Follow up $95');
  // The first order's list with $120 is still around, but the saved $125 wins.
  expect(await followUp.asked()).toBe('First consult $125, long consult $150, follow up $95');
});

test('what another order no longer asks for is saved through none', async () => {
  const { world, handIn } = await withFees('First consult $115, follow up $89');
  const wrong = await handIn('Follow up $79');
  const first = await handIn('First consult $120');
  // The $79 comes from the other waiting order, not from the saved list, which has $89.
  expect(await first.asked()).toBe('First consult $120, follow up $79');
  await world.call('workOrders.cancel', { id: wrong.id });
  expect(await first.asked()).toBe(
    'What another Work Order asks for the fact “fees” has changed since this one was checked. Have it checked again.',
  );
});
