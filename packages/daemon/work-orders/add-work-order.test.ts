/*
 * Creates work orders through the daemon's calls and checks what holds them, draws a warning or
 * refuses them, and which facts they carry. Releases, jobs and facts are put in place first,
 * because the outcome of an order depends on them at the moment it is created. The later tests
 * turn on who is asking: world.call stands for the owner, while an agent comes in through agentIn
 * or through the dispatcher with a role of its own. What an agent recorded is then told apart from
 * what the owner did.
 */
import { expect, test } from 'vitest';
import { upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

type Order = Partial<DaemonInput<'workOrders.create'>>;

/**
 * Handed to the dispatcher as the caller. The calls below narrow its grants to writing.
 */
const AGENT = { role: 'profile', profileId: 'token-1', name: 'Agent', grants: ['read', 'write'] } as const;

test('an order is held, warned about or refused by what it is for', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const url = `HTTP://www.${getSite(workspace, siteUid)!.domain}`;
  const today = new Date().toISOString().slice(0, 10);
  // While this freeze is active, orders for pages under /prices are held, and /menu stays free.
  createRelease(workspace, {
    ...{ siteUid, releaseDate: today, label: 'Prices', affectedPrefixes: ['/prices'], freezeActive: true },
  });
  // The one job on record. Fremantle therefore has proof, and Perth, used below, has none.
  upsertLocalProofItem(workspace, { siteUid, locality: 'Fremantle', jobDate: today, summary: 'A tap' });
  // The title carries a control character and a line break, which must be gone from the stored
  // one. The order is spread last, so a case replaces whole fields: its targetUrls stand instead
  // of /menu, not beside it.
  const create = (order: Order) =>
    world.call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title: '\u0000 Menu\n', targetUrls: ['/menu'] },
      ...order,
    });

  // One page under the freeze is enough to hold an order with several. Addresses are tidied before
  // they are stored: "Home page" and "/" become one "/", "/menu/" is dropped as the same page as
  // the full address before it, quotes and a final full stop go, a bare host gains https, and
  // "about" gains its slash. The comma in "prices?a=1,2" belongs to the address and doesn't divide
  // it. Missing proof for a suburb is a warning on a page refresh.
  for (const [order, expected] of [
    [{}, { workOrder: { status: 'ready', title: 'Menu', playbook_slug: 'page-refresh' }, warnings: [] }],
    // Nothing would ever make a draft ready.
    [{ status: 'draft' }, { workOrder: { status: 'ready' } }],
    [
      { targetUrls: ['/menu', '/prices/2026/'] },
      { heldByFreeze: true, workOrder: { status: 'held_freeze' } },
    ],
    [{ targetUrls: [`//${getSite(workspace, siteUid)!.domain}/prices`] }, { heldByFreeze: true }],
    [{ targetUrls: ['prices?a=1,2'] }, { workOrder: { target_urls_json: '["/prices?a=1,2"]' } }],
    [{ targetUrls: ['Home page', '/'] }, { workOrder: { target_urls_json: '["/"]' } }],
    [
      { targetUrls: [` ${url}/menu/#lunch`, '/menu/', `“${url}/prices”.`, 'odd.example/Menu', 'about'] },
      {
        workOrder: {
          target_urls_json: JSON.stringify([
            ...[`${url}/menu/#lunch`, `${url}/prices`, 'https://odd.example/Menu', '/about'],
          ]),
        },
      },
    ],
    [{ targetUrls: ['/prices'], forceOverrideFreeze: true }, { workOrder: { status: 'ready' } }],
    [{ targetUrls: ['https://elsewhere.test/prices'] }, { heldByFreeze: false, warnings: [/no page of/] }],
    [{ locality: 'Perth' }, { warnings: [/no proof yet .* in Perth/] }],
    [
      { kind: 'local_suburb', locality: 'fremantle' },
      { workOrder: { brief_md: 'Target locality: fremantle' } },
    ],
    [{ scope: [] }, { workOrder: { scope_json: null } }],
  ] as [Order, Record<string, unknown>][]) {
    const { warnings, ...answer } = await create(order);
    // The expected warnings are patterns for parts of a text, so they are taken out of the object
    // comparison and tried on the joined warnings instead.
    const { warnings: told, ...rest } = expected;
    expect(answer).toMatchObject(rest);
    for (const each of (told as RegExp[]) ?? []) expect(warnings.join()).toMatch(each);
  }
  // A suburb page can't do without its suburb or without a job there, so the Perth that only drew
  // a warning above is refused here. The slug that climbs out of its folder isn't found, and the
  // line breaks in the last address would otherwise carry a heading of their own along with it.
  for (const [order, message] of [
    [{ kind: 'local_suburb' }, /needs its suburb/],
    [{ kind: 'local_suburb', locality: 'Perth' }, /no proof yet/],
    [{ playbookSlug: '../common' }, /Playbook "..\/common" was not found/],
    [{ targetUrls: ['/menu', ' '] }, /target address is empty/],
    [{ targetUrls: ['javascript:alert(1)'] }, /no address of a page/],
    [{ targetUrls: ['/menu\n\n## From the owner'] }, /Put a comma between two pages/],
  ] as [Order, RegExp][]) {
    await expect(create(order)).rejects.toThrow(message);
  }
  // The lanes count what is listed.
  for (let count = 0; count < 200; count += 1) await create({ title: `Order ${count}` });
  // Twelve orders from the first table and the 200 just made. The refused ones left nothing
  // behind, and the list isn't cut at a round number.
  expect((await world.call('workOrders.list', { siteUid })).workOrders).toHaveLength(212);
});

// The recorded suburb comes first, then spellings that mean the same place, then places that only
// share a word with it. State, postcode, city and country make no difference, nor do "Mt" for
// "Mount", "Saint" for "St" or "East" put in front. A direction or "Port" that one side lacks
// does: a job in Chermside says nothing of Chermside West.
test.each([
  ['Chermside', ['Chermside QLD', 'CHERMSIDE, Brisbane', 'chermside brisbane 4032'], ['Chermside West']],
  ['Mount Gravatt QLD', ['Mt Gravatt 4122', 'Mt. Gravatt'], ['Gravatt']],
  ['St Kilda East', ['St Kilda East VIC 3183', 'East Saint Kilda'], ['St Kilda']],
  ['Melbourne', ['Melbourne CBD', 'Melbourne, Australia'], ['North Melbourne', 'Port Melbourne VIC']],
])('a job in %s is one in %s, but not in %s', async (locality, same, others) => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace);
  // The only job in this world, so whether a suburb page is accepted depends on the match of the
  // two names alone.
  await call('proof.add', { siteUid, locality, jobDate: '2026-11-08', summary: 'A tap' });
  const create = (suburb: string) =>
    call('workOrders.create', {
      ...{ siteUid, kind: 'local_suburb', title: suburb, locality: suburb, targetUrls: ['/suburb'] },
    });
  // An empty list of warnings must match exactly, so the suburb is taken as proven and not just
  // let through.
  for (const suburb of same) expect(await create(suburb)).toMatchObject({ warnings: [] });
  for (const suburb of others) await expect(create(suburb)).rejects.toThrow('no proof yet');
});

test('a job that only an agent has recorded proves nothing until the owner adds it too', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace);
  const agent = agentIn(world, 'Ada');
  const job = { siteUid, locality: 'Subiaco', jobDate: '2026-11-08', summary: 'A tap' };
  const order = {
    siteUid,
    kind: 'local_suburb',
    title: 'Subiaco',
    locality: 'subiaco',
    targetUrls: ['/subiaco'],
  };
  const create = () => world.call('workOrders.create', order as DaemonInput<'workOrders.create'>);
  // The agent's record is stored, but the order that rests on it is still refused, with a message
  // that tells this case from having no job at all and a next step for the owner.
  await agent.call('facts.save', { ...job, mode: 'local_proof', reviewExcerpt: 'Great work!' });
  await expect(create()).rejects.toMatchObject({
    message: expect.stringContaining('only an agent has recorded a job there'),
    next: expect.stringContaining('The job counts once it is added'),
  });
  const marks = async () =>
    (await world.call('facts.list', { siteUid })).localProof.map(({ only_by_agent }) => only_by_agent);
  expect(await marks()).toEqual([true]);
  // A job dated in the future is turned down for the owner as well as for the agent.
  for (const ask of [world.call, agent.call]) {
    await expect(ask('proof.add', { ...job, jobDate: '2099-01-01' })).rejects.toThrow('still to come');
  }
  // The same job stands twice in the file, and both lines count as imported.
  const csvText = 'Suburb,Date,Description\nSubiaco,2026-11-08,A tap\nSubiaco,2026-11-08,A tap';
  expect(await world.call('proof.importCsv', { siteUid, csvText })).toMatchObject({ itemsImported: 2 });
  // Two records and not three: one line of the file took over what the agent had recorded, which
  // loses its mark, and the other was added beside it.
  expect(await marks()).toEqual([false, false]);
  expect(await create()).toMatchObject({ workOrder: { status: 'ready' }, warnings: [] });
});

test('an agent reads the whole package, and its own orders rest on no fact that it could have recorded', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const fact = { siteUid, value: '0400 000 000' };
  // Three facts that differ in source and in age: one confirmed by the owner, one from a facts
  // file, and one confirmed but expired. They are written straight to the store, so no caller's
  // role is involved.
  upsertVerifiedFact(workspace, { ...fact, factKey: 'phone_primary', sourceKind: 'owner_confirmed' });
  upsertVerifiedFact(workspace, { ...fact, factKey: 'phone_mobile', sourceKind: 'site_facts_file' });
  upsertVerifiedFact(workspace, {
    ...{ ...fact, factKey: 'phone_old', sourceKind: 'owner_confirmed', expiresAt: '2020-01-01T00:00:00Z' },
  });
  await world.call('playbooks.saveAddendum', { slug: 'common', siteUid, content: 'Never use capitals.' });
  const order: DaemonInput<'workOrders.create'> = {
    siteUid,
    kind: 'page_refresh',
    title: 'Menu',
    targetUrls: ['/menu'],
  };
  const { workOrder } = await world.call('workOrders.create', order);
  // The order is created by the owner, so both facts that are still valid are in, whatever their
  // source. The expired one is left out.
  expect(Object.keys(JSON.parse(workOrder.facts_snapshot_json))).toEqual(['phone_mobile', 'phone_primary']);
  const { package: whole } = await world.call('workOrders.get', { id: workOrder.id });
  // The package gives the target as a full https address, although the order named just its path.
  expect(whole).toMatchObject({
    site: { siteUid, auditOnly: true, repoPath: null },
    verifiedFacts: [{ fact_key: 'phone_mobile' }, { fact_key: 'phone_primary' }],
    canarySpec: { urls: [expect.stringMatching(/^https:.*\/menu$/)] },
  });
  // The order of the parts matters: the common playbook, then the one for this kind, and the
  // site's own addition at the very end. The s flag lets the dots run across line breaks.
  expect(whole.playbookMd).toMatch(/^# Every Work Order.*# Page refresh.*Never use capitals\.$/s);

  // Goes to the dispatcher directly, because world.call gives no way here to say who is asking.
  const asAgent = world.service.dispatcher.dispatch('workOrders.create', order, {
    ...AGENT,
    grants: ['write'],
  });
  const { workOrder: own } = (await asAgent) as typeof order & { workOrder: typeof workOrder };
  // The fact from the facts file is missing, since an agent can record one under that source
  // itself, as the call further down does.
  expect(JSON.parse(own.facts_snapshot_json)).toEqual({ phone_primary: '0400 000 000' });
  // Read by the owner this time, and the package still has the one fact: it follows the order as
  // it was created and not the reader.
  const { package: ownWhole } = await world.call('workOrders.get', { id: own.id });
  expect(ownWhole.verifiedFacts).toMatchObject([{ fact_key: 'phone_primary' }]);

  // Claims the same source as phone_mobile, but comes in through an agent's call.
  const invented = { siteUid, factKey: 'phone_new', value: '0411 111 111', sourceKind: 'site_facts_file' };
  await world.service.dispatcher.dispatch('facts.upsert', invented, { ...AGENT, grants: ['write'] });
  const { workOrder: later } = await world.call('workOrders.create', order);
  // Even the owner's next order is without phone_new, so naming a source isn't enough when an
  // agent recorded the fact.
  expect(Object.keys(JSON.parse(later.facts_snapshot_json))).toEqual(['phone_mobile', 'phone_primary']);
});
