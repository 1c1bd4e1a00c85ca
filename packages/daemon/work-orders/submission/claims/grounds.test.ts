import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { auditClaims } from './audit-claims.ts';
import { groundsOf } from './grounds.ts';

async function siteWithFactsFile() {
  const world = await startWorld({ dueTasks: [] });
  const { stores } = world.service.context;
  const repository = new SiteRepository({ 'menu.md': '# Menu\n' });
  const siteUid = siteIn(stores.workspace);
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const readFile = async (facts: Record<string, unknown>) => {
    writeFileSync(join(repository.folder, 'site-facts.json'), JSON.stringify(facts));
    await world.call('facts.syncFile', { siteUid, direction: 'pull' });
  };
  const addOrder = async () => {
    const order = { siteUid, kind: 'page_refresh' as const, title: 'Menu', targetUrls: ['/menu'] };
    const { workOrder } = await world.call('workOrders.create', order);
    return (added: string) => {
      const grounds = groundsOf(stores, workOrder, getSite(stores.workspace, siteUid)!);
      return auditClaims([{ added, removed: '' }], grounds).findings.map(
        ({ extracted, status, detail }) =>
          `${extracted} ${detail.startsWith('Only the unconfirmed fact') ? 'unconfirmed' : status}`,
      );
    };
  };
  return { world, siteUid, readFile, addOrder, agent: agentIn(world, 'Ada') };
}

test('what the facts file corrects holds no longer, and what it says instead is confirmed by the owner', async () => {
  const { world, siteUid, readFile, addOrder, agent } = await siteWithFactsFile();
  const before = {
    ...{ callout_fee: '$89', prices: ['Taps $120', 'Drains $250'], phone: '08 9335 1234' },
    ...{ business_name: 'Subiaco Plumbing', service_areas: ['Fremantle', 'Cottesloe'] },
  };
  await readFile(before);
  const said = await addOrder();
  expect(said('Call-out $89, drains $250')).toEqual(['$89 verified', '$250 verified']);

  await readFile({
    ...{ callout_fee: '$99', prices: ['Taps $130', 'Drains $250', 'Gutters $90'], phone: '08 9335 1234' },
    ...{ business_name: 'Claremont Plumbing', service_areas: ['Fremantle', 'Nedlands'] },
  });
  expect(said('Call-out $89')).toEqual(['$89 mismatch']);
  expect(said('Call-out $99, taps $130')).toEqual(['$99 unconfirmed', '$130 unconfirmed']);
  expect(said('Gutters $90')).toEqual(['$90 unconfirmed']);
  expect(said('Drains $250. Plumbers in Fremantle. Call 08 9335 1234.')).toEqual([
    ...['08 9335 1234 verified', '$250 verified', 'Fremantle verified'],
  ]);
  for (const gone of ['Subiaco', 'Cottesloe'])
    expect(said(`Plumbers in ${gone}`)).toEqual([`${gone} unverified`]);
  for (const place of ['Claremont', 'Nedlands'])
    expect(said(`Plumbers in ${place}`)).toEqual([`${place} unconfirmed`]);

  await world.call('facts.upsert', {
    ...{ siteUid, factKey: 'callout_fee', value: '$99', sourceKind: 'owner_confirmed' },
  });
  expect(said('Call-out $99')).toEqual(['$99 verified']);

  const phone = { siteUid, mode: 'fact', factKey: 'phone', sourceKind: 'site_facts_file' } as const;
  await expect(agent.call('facts.save', { ...phone, value: '08 9335 9999' })).rejects.toMatchObject({
    details: { reason: 'more_trusted_fact' },
  });
  expect([said('Call 08 9335 1234'), said('Call 08 9335 9999')]).toEqual([
    ['08 9335 1234 verified'],
    ['08 9335 9999 mismatch'],
  ]);
});

test('the places that the owner set in the site’s profile are known to be served', async () => {
  const { world, siteUid, addOrder, agent } = await siteWithFactsFile();
  const said = await addOrder();
  const served = { siteUid, serviceAreaTerms: ['Subiaco'] };
  await expect(agent.call('sites.update', served)).rejects.toMatchObject({
    details: { reason: 'owner_only' },
  });
  expect(said('Plumbers in Subiaco')).toEqual(['Subiaco unverified']);
  await world.call('sites.update', served);
  expect(said('Plumbers in Subiaco')).toEqual(['Subiaco verified']);
});
