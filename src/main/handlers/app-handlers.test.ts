import { once } from 'node:events';
import { expect, test } from 'vitest';
import type { z } from 'zod';
import type { BridgeCall } from '#bridge/bridge-types.ts';
import { calls } from '#bridge/contract.ts';
import type { JobHelpers } from '#daemon/jobs/job.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { type AskedBridge, askBridge } from '#test/support/ask-bridge.ts';
import { jobTable } from '#test/support/job-table.ts';
import { startWorld } from '#test/world/world.ts';

const addSite = ({ ask }: AskedBridge, domain: string, more: object = {}) =>
  ask('sites.create', { name: domain, domain, url: `https://${domain}/`, ...more });

test('the service answers every call in the shape that the window was promised, whatever a site holds', async () => {
  const { ask } = await askBridge(await startWorld({ seeded: true }));
  const { rows } = await ask('portfolio.list', {});
  const faults: string[] = [];
  for (const [name, { input }] of Object.entries(calls)) {
    const fields = (input as z.ZodObject).shape ?? {};
    const more = 'days' in fields ? { days: 28 } : {};
    const questions =
      'siteUid' in fields ? rows.map((site) => ({ siteUid: site.site_uid, ...more })) : [more];
    for (const question of questions) {
      await ask(name as BridgeCall, question as never).catch(({ code, message }: AppError) => {
        if (['internal', 'unknown_call', 'maintenance'].includes(code)) faults.push(`${name}: ${message}`);
      });
    }
  }
  expect(faults).toEqual([]);
});

test('sites are registered, changed and found by their tags', async () => {
  const bridge = await askBridge(await startWorld());
  const { ask } = bridge;
  const site = await addSite(bridge, 'www.Acme.com.au', { tags: ['b', 'A'], repo_path: '/src/acme' });
  expect(site).toMatchObject({ slug: 'acme-com-au', has_repo: true, monthly_budget_micros: 2_000_000 });
  const { site_uid: siteUid } = site;
  const pasted = 'https://me:secret@shop.example/menu';
  const shop = await addSite(bridge, pasted, { name: 'Shop', url: pasted });
  expect(shop).toMatchObject({ slug: 'shop-example', url: 'https://shop.example' });
  const tooLong = { message: expect.stringMatching(/^The name is too long/) };
  await expect(addSite(bridge, 'long.example', { name: 'x'.repeat(121) })).rejects.toMatchObject(tooLong);
  await addSite(bridge, 'other.example', { tags: ['A', 'c'], monthly_budget_micros: null });

  const changes = { has_gbp: true, monthly_budget_micros: 0, time_zone: 'Australia/Perth', tags: ['b'] };
  expect(await ask('sites.update', { siteUid, ...changes })).toMatchObject(changes);
  const cleared = { ...changes, time_zone: null };
  expect(await ask('sites.update', { siteUid, time_zone: null })).toMatchObject(cleared);
  expect(await ask('sites.get', { siteUid })).toMatchObject({ segmentation: { serviceAreaTerms: null } });
  expect(await ask('portfolio.list', { tag: 'b' })).toMatchObject({
    rows: [{ site_uid: siteUid, tags: ['b'], has_gbp: true, gsc_clicks_28d: null }],
    availableTags: ['A', 'b', 'c'],
  });
});

test("a site's places can't be changed from another site", async () => {
  const bridge = await askBridge(await startWorld());
  const { ask } = bridge;
  const { site_uid: siteUid } = await addSite(bridge, 'a.example');
  const other = await addSite(bridge, 'b.example');
  const place = { siteUid, label: 'Acme', centerLat: -32, centerLng: 115.7, radiusKm: 5 };
  const saved = await ask('locations.save', {
    ...place,
    streetAddress: ' 1 High St ',
    locationCode: 1000676,
  });
  expect(saved).toMatchObject({
    locations: [{ label: 'Acme', gridSize: 5, active: true }],
    streetAddress: '1 High St',
    locationCode: 1000676,
    languageCode: 'en',
  });

  const [{ id } = { id: '' }] = saved.locations;
  const foreign = { siteUid: other.site_uid, id };
  // What was read from the facts file isn't the owner's word for having stood in the form.
  const address = { siteUid, factKey: 'street_address', valueText: '1 High St' };
  await ask('site.saveFact', { ...address, sourceKind: 'site_facts_file' });
  await ask('locations.save', { ...place, id, streetAddress: '1 High St' });
  expect(await ask('site.factsAndProof', { siteUid })).toMatchObject({
    facts: [{ source_kind: 'site_facts_file' }],
  });

  const refusal = { code: 'not_found', message: 'That location is not on this site.' };
  await expect(ask('locations.save', { ...place, ...foreign, label: 'Taken' })).rejects.toMatchObject(
    refusal,
  );
  await expect(ask('locations.delete', foreign)).rejects.toMatchObject(refusal);
  expect(await ask('locations.save', { ...place, id, gridSize: 7, streetAddress: '' })).toMatchObject({
    locations: [{ id, label: 'Acme', gridSize: 7 }],
    streetAddress: '1 High St',
  });
  expect(await ask('locations.delete', { siteUid, id })).toMatchObject({ locations: [] });
});

test('what the owner records about a business comes back as it was entered', async () => {
  const bridge = await askBridge(await startWorld());
  const { ask } = bridge;
  const { site_uid: siteUid } = await addSite(bridge, 'acme.example');
  await ask('site.saveFact', { siteUid, factKey: 'licence', valueText: 'EC 123' });
  await ask('site.addProof', { siteUid, locality: 'Fremantle', jobDate: '2026-11-02', summary: 'Rewired' });
  expect(await ask('site.factsAndProof', { siteUid })).toMatchObject({
    facts: [{ fact_key: 'licence', value_json: '"EC 123"', source_kind: 'owner_confirmed' }],
    proofItems: [{ locality: 'Fremantle', source: 'manual' }],
  });
  const decision = { category: 'content', title: 'No blog', rationale: 'Nobody to write it' };
  await ask('facts.saveDecision', { siteUid, ...decision });
  expect(await ask('facts.listDecisions', { siteUid })).toMatchObject({
    decisions: [{ siteUid, ...decision }],
  });
  const { added } = await ask('trackedQueries.add', {
    siteUid,
    queries: ['plumber'],
    kinds: ['serp_google'],
  });
  await ask('trackedQueries.update', { id: added[0]!.id, active: false });
  expect(await ask('trackedQueries.list', { siteUid })).toMatchObject({
    queries: [{ queryText: 'plumber', active: false }],
    defaultLocationCode: 2036,
  });
});

test('a list that is saved again from its text stays a list, and all else that is typed is a text', async () => {
  const world = await startWorld({ dueTasks: [] });
  const bridge = await askBridge(world);
  const { site_uid: siteUid } = await addSite(bridge, 'acme.example');
  const saved: [standing: unknown, typed: string, saved: unknown][] = [
    [['Taps $120'], '["Taps $130"]', ['Taps $130']],
    [{ taps: '$120' }, '{"taps":"$130"}', { taps: '$130' }],
    [['Perth'], '["Perth"', '["Perth"'],
    [['Perth'], '95', '95'],
    [95, '95', 95],
    [95, '105', '105'],
    ['95', '95', '95'],
    ['Perth', '"Perth"', '"Perth"'],
    ['Perth', '["Perth"]', '["Perth"]'],
  ];
  for (const [value, valueText, expected] of saved) {
    const fact = { siteUid, factKey: 'prices' };
    await world.call('facts.upsert', { ...fact, value, sourceKind: 'site_facts_file' });
    const { value_json } = await bridge.ask('site.saveFact', { ...fact, valueText });
    expect(JSON.parse(value_json), valueText).toEqual(expected);
  }
});

test('a free collection is started at once, and can be followed to its end', async () => {
  const bridge = await askBridge(await startWorld());
  const { site_uid: siteUid } = await addSite(bridge, 'acme.example');
  const { job, ...first } = await bridge.ask('runs.snapshot', { siteUid, group: 'all' });
  expect(first).toEqual({
    queuedSites: 1,
    message: 'Free Snapshot (US$0) queued for acme-example.',
  });
  const { recent } = await bridge.ask('jobs.wait', { jobId: job.id }).then(() => bridge.ask('jobs.list', {}));
  expect(recent).toMatchObject([{ id: job.id, siteSlug: 'acme-example', spendMicros: null }]);
  await expect(bridge.ask('runs.gscBackfill', { siteUid })).rejects.toMatchObject({ code: 'conflict' });
});

test('however many jobs wait, all are counted, and the one that runs is listed', async () => {
  const crawl = async (_payload: object, { signal }: JobHelpers) => {
    await once(signal, 'abort');
    return {};
  };
  const world = await startWorld({ jobKinds: jobTable({ crawl }), dueTasks: [] });
  const bridge = await askBridge(world);
  const { site_uid: siteUid } = await addSite(bridge, 'acme.example');
  for (let count = 0; count < 205; count += 1) {
    world.service.context.jobs.start('crawl', { payload: { count } as never, actor: 'owner', siteUid });
  }
  await expect
    .poll(async () => (await world.call('daemon.status')).activeJobs.map(({ state }) => state))
    .toEqual(['running', ...Array(204).fill('queued')]);
  const { active } = await bridge.ask('jobs.list', {});
  expect([active.length, active[0]!.state]).toEqual([200, 'running']);
});

test('settings, keys and tokens are kept, and no secret is ever read back', async () => {
  const world = await startWorld();
  const { ask } = await askBridge(world);
  const secret = { kind: 'dfs_credentials', login: ' me@acme.example ', secret: 'hunter2' } as const;
  await expect(ask('settings.saveSecret', { ...secret, login: ' ' })).rejects.toMatchObject({
    code: 'invalid_input',
    message: 'DataForSEO login email is required.',
  });
  await ask('settings.saveSecret', secret);
  await ask('bing.saveApiKey', { apiKey: 'hunter2' });
  await world.call('settings.updateSpendCaps', { dailyCapMicros: 0 });
  const settings = await ask('settings.update', { runCapMicros: 5 });
  expect(settings).toMatchObject({
    dfsConfigured: true,
    bingKeySaved: true,
    pagespeedKeySaved: false,
    spendCaps: { runCapMicros: 5, dailyCapMicros: 0 },
    schedulerCadence: 'every 5 min',
    secretStoreStatus: 'unlocked',
  });
  expect(JSON.stringify(settings)).not.toContain('hunter2');

  const { token, rawToken } = await ask('mcp.tokens.create', { label: 'Laptop', access: 'read_write' });
  expect(token).toMatchObject({ grants: ['read', 'write'], prefix: `${rawToken.slice(0, 10)}••••` });
  await ask('mcp.tokens.revoke', { id: token.id });
  expect((await ask('mcp.tokens.list', {})).tokens).toMatchObject([
    { label: 'Laptop', prefix: 'dml_p_••••', revokedAt: expect.any(String) },
  ]);
});

test('the status is told also while the service is away, and playbooks can be read then', async () => {
  const world = await startWorld();
  const { ask, opened } = await askBridge(world);
  expect(await ask('app.status', {})).toMatchObject({
    daemonConnected: true,
    daemonState: 'online',
    siteCount: 0,
    spend: { monthSpentMicros: 0, monthlyDefaultCapMicros: 2_000_000 },
    errorMessage: null,
  });
  await world.service.stop();
  expect(await ask('app.status', {})).toMatchObject({
    daemonConnected: false,
    daemonState: 'offline',
    dataDir: world.dataDir,
    secretStoreStatus: 'unknown',
    siteCount: null,
    errorMessage: expect.any(String),
  });
  await expect(ask('sites.health', {})).rejects.toMatchObject({ details: { reason: 'daemon_unavailable' } });
  expect(await ask('playbooks.get', { slug: 'common' })).toMatchObject({ addendumMarkdown: null });
  expect(await ask('recovery.openLog', {})).toEqual({ opened: true, logPath: opened[0] });
});
