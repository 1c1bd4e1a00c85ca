import { expect, test, vi } from 'vitest';
import { listAllLeadReceipts, upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { runCommandLine } from '../cli/run-command-line.ts';
import { enquirySource, storeSource } from '../enquiries/enquiry-source.ts';
import { hourlySync } from '../enquiries/hourly-sync.ts';
import { summariseVerdicts } from '../enquiries/summarise-enquiries.ts';

const WORKER = 'https://leads.example.com';
const TOKEN = 'sync-token-of-the-site-0123456789abcdef';

/** A service with a site, and a Worker that tells the enquiries in `sent`, two at a time. */
async function withWorker() {
  const world = await startWorld({ dueTasks: [hourlySync] });
  const siteUid = siteIn(world.service.context.stores.workspace, { time_zone: 'Australia/Sydney' });
  const sent: Record<string, unknown>[] = [];
  const answer = (request: Request) => {
    const { pathname, searchParams } = new URL(request.url);
    const isKnown = request.headers.get('authorization') === `Bearer ${TOKEN}`;
    if (!isKnown || searchParams.get('site_uid') !== siteUid) return new Response('', { status: 401 });
    if (pathname !== '/sync') return new Response('', { status: 404 });
    const from = Number(searchParams.get('cursor') ?? 0);
    const receipts = sent.slice(from, from + 2);
    const cursor = String(from + receipts.length);
    return Response.json({ receipts, cursor, has_more: Number(cursor) < sent.length });
  };
  world.internet.host('leads.example.com', answer);
  const { call } = world;
  return {
    ...world,
    siteUid,
    sent,
    answer,
    connect: () => call('leads.saveConfig', { siteUid, endpointUrl: `${WORKER}/`, authToken: ` ${TOKEN}\n` }),
    list: () => call('leads.list', { siteUid }),
    verdicts: async () =>
      Object.fromEntries(
        (await call('leads.list', { siteUid })).receipts.map((receipt) => [
          receipt.lead_reference,
          [receipt.client_verdict, receipt.qualified_at !== null, receipt.job_value_cents],
        ]),
      ),
  };
}

const receipt = (id: string, more: object = {}) => ({
  id,
  received_at: '2026-12-07T01:00:00.500+00:00',
  lead_reference: id.toUpperCase(),
  ...more,
});

test('enquiries are fetched from the Worker and merged with the verdicts of the owner', async () => {
  const { call, siteUid, sent, connect, list, verdicts, internet } = await withWorker();
  expect((await list()).summary).toMatchObject({
    total: null,
    won: null,
    enquiries: { status: 'not_set_up' },
  });
  await connect();
  expect((await list()).summary).toMatchObject({ total: null, enquiries: { status: 'not_synced' } });

  sent.push(
    receipt('a'),
    receipt('b', { forward_outcome: 'failed' }),
    receipt('c'),
    receipt('d'),
    receipt('e'),
  );
  const sync = () => call('leads.sync', { siteUid });
  expect(await sync()).toEqual({ siteUid, synced: 5, wonCount: 0, pendingCount: 5, cursor: '5' });
  const byReference = Object.fromEntries((await list()).receipts.map((row) => [row.lead_reference, row]));
  expect(byReference.B).toMatchObject({ forward_outcome: 'failed', received_at: '2026-12-07T01:00:00Z' });

  const judge = (name: string, verdict: 'won' | 'lost' | 'qualified' | 'spam', jobValueCents?: number) =>
    call('leads.updateVerdict', {
      id: byReference[name]!.id,
      verdict,
      ...(jobValueCents !== undefined && { jobValueCents }),
    });
  await judge('A', 'won', 95_000);
  await judge('B', 'qualified');
  await judge('C', 'qualified');
  await judge('D', 'lost');
  await expect(call('leads.updateVerdict', { id: 'x', verdict: 'won' })).rejects.toMatchObject({
    code: 'not_found',
  });
  const [earlier, later] = ['2026-12-01T00:00:00Z', '2026-12-09T00:00:00Z'];
  sent.push(
    receipt('a', { client_verdict: 'lost', verdict_updated_at: earlier }),
    receipt('b', { client_verdict: 'pending', verdict_updated_at: later }),
    receipt('c', { client_verdict: 'spam', verdict_updated_at: later }),
    receipt('d', {
      client_verdict: 'won',
      verdict_updated_at: later,
      job_value_cents: 200,
      currency_code: 'nzd',
    }),
  );
  expect(await sync()).toMatchObject({ synced: 4, wonCount: 2, pendingCount: 1, cursor: '9' });
  expect(await verdicts()).toEqual({
    A: ['won', false, 95_000],
    B: ['pending', true, null],
    C: ['spam', false, null],
    D: ['won', false, 200],
    E: ['pending', false, null],
  });
  expect((await list()).summary).toMatchObject({
    total: 5,
    won: 2,
    pending: 2,
    lost: 0,
    spam: 1,
    totalWonValueCents: null,
    wonValueByCurrency: [
      { currency: 'AUD', cents: 95_000, jobs: 1 },
      { currency: 'NZD', cents: 200, jobs: 1 },
    ],
  });
  const asked = internet.asked.length;
  expect(await sync()).toMatchObject({ synced: 0 });
  expect(internet.asked).toHaveLength(asked + 1);
});

test('the token goes to the saved address alone, and nobody is told it', async () => {
  const { call, siteUid, sent, answer, connect, list, internet, logged, secrets, service } =
    await withWorker();
  const elsewhere: Request[] = [];
  internet.host('other.example.com', (request) => {
    elsewhere.push(request);
    return Response.json({ receipts: [] });
  });
  const sync = (endpointUrl?: string) => call('leads.sync', { siteUid, ...(endpointUrl && { endpointUrl }) });
  await expect(sync(WORKER)).rejects.toThrow('Save the address first.');
  for (const endpointUrl of [
    'http://leads.example.com',
    `${WORKER}/sync`,
    'https://a:b@leads.example.com',
    'x',
  ]) {
    await expect(call('leads.saveConfig', { siteUid, endpointUrl }), endpointUrl).rejects.toMatchObject({
      details: { field: 'endpointUrl' },
    });
  }
  await call('leads.saveConfig', { siteUid, endpointUrl: WORKER });
  await expect(sync()).rejects.toMatchObject({ details: { reason: 'no_sync_token' } });
  await connect();
  await call('leads.saveConfig', { siteUid, endpointUrl: WORKER, authToken: ' ' });
  await expect(sync('https://other.example.com')).rejects.toThrow('Save the address first.');
  internet.host('leads.example.com', () => Response.redirect('https://other.example.com/sync', 302));
  await expect(sync()).rejects.toMatchObject({ code: 'provider_unavailable' });
  expect(elsewhere).toEqual([]);

  for (const [body, code] of [
    [{ receipts: [receipt('a'), { id: 'b', received_at: 'Ann Smith' }] }, 'provider_unavailable'],
    [{ receipts: [], cursor: '0', has_more: true }, 'provider_unavailable'],
  ] as const) {
    internet.host('leads.example.com', () => Response.json(body));
    const failure = await sync().catch((error: unknown) => error);
    expect(failure).toMatchObject({ code });
    expect(JSON.stringify(failure)).not.toContain('Ann');
  }
  expect((await list()).receipts).toEqual([]);

  internet.host('leads.example.com', answer);
  sent.push(receipt('a'));
  // The pass that everybody's scheduled work is part of.
  expect(await call('runs.runDue', {})).toMatchObject({ result: { leadReceiptsSynced: 1, errors: [] } });
  const told = JSON.stringify([
    logged,
    await call('activity.list'),
    await list(),
    await call('jobs.list', {}),
  ]);
  expect(told).not.toContain(TOKEN);

  const { slug } = (await call('sites.get', { siteUid })).site;
  const name = `enquiries-sync-${siteUid}`;
  expect(await secrets.read(name)).toBe(TOKEN);
  const { result } = await call('sites.delete', { siteUid, confirm: `purge ${slug}` });
  expect(result).toMatchObject({ secretsRemoved: 1 });
  expect(await secrets.read(name)).toBeNull();
  const left = service.context.stores.workspace.db.prepare('SELECT key FROM workspace_meta').all();
  expect(JSON.stringify(left)).not.toContain(siteUid);
});

test('a sync that needs the owner stands in the Inbox until one works again', async () => {
  const { call, siteUid, answer, connect, clock, internet } = await withWorker();
  await connect();
  const problems = async () => {
    await call('runs.runDue', {});
    return (await call('triage.list', {})).items.filter(({ kind }) => kind === 'site_settings');
  };
  internet.host('leads.example.com', () => new Response('', { status: 401 }));
  expect(await problems()).toMatchObject([
    { site_uid: siteUid, title: 'leads.example.com did not accept the saved sync token.' },
  ]);
  expect((await call('sites.health', { siteUid })).sites[0]).toMatchObject({
    reason: 'leads.example.com did not accept the saved sync token.',
  });
  internet.host('leads.example.com', answer);
  await call('leads.sync', { siteUid });
  expect((await call('triage.list', {})).items).toEqual([]);

  internet.host('leads.example.com', () => new Response('', { status: 503 }));
  await clock.advance(2 * HOUR_MS);
  expect(await problems()).toEqual([]);
  await clock.advance(DAY_MS);
  expect(await problems()).toHaveLength(1);
  await connect();
  expect((await call('triage.list', {})).items).toEqual([]);
});

test('a period is counted by the clocks of the site, without tests and duplicates', async () => {
  const { call, siteUid, sent, connect, clock } = await withWorker();
  await connect();
  const at = (id: string, received_at: string, more: object = {}) => receipt(id, { received_at, ...more });
  sent.push(
    // In Sydney, October begins at 14:00 UTC and ends, on summer time, at 13:00.
    at('september', '2026-09-30T13:59:59Z'),
    at('first', '2026-09-30T14:00:00Z', { client_verdict: 'won', job_value_cents: 5_000 }),
    at('last', '2026-10-31T12:59:59Z', { client_verdict: 'lost' }),
    at('november', '2026-10-31T13:00:00Z'),
    at('again', '2026-10-09T00:00:00Z', { lead_reference: ' First' }),
    at('junk', '2026-10-10T00:00:00Z', { client_verdict: 'spam' }),
    at('test-7', '2026-10-11T00:00:00Z', { client_verdict: 'won', job_value_cents: 1 }),
    at('testa', '2026-10-12T00:00:00Z', { utm_campaign: 'spring test' }),
    // The same enquiry, which was won a month later.
    at('asked', '2026-10-13T00:00:00Z', { lead_reference: 'Été 7' }),
    at('asked again', '2026-11-02T00:00:00Z', { lead_reference: 'ÉTÉ 7', client_verdict: 'won' }),
  );
  await call('leads.sync', { siteUid });
  const october = await call('enquiries.summary', { siteUid, month: '2026-10' });
  expect(october).toMatchObject({
    timeZone: 'Australia/Sydney',
    timeZoneSource: 'site',
    today: '2026-12-08',
  });
  expect(october.current).toMatchObject({
    period: { start: '2026-10-01', end: '2026-10-31', label: 'October 2026' },
    status: 'counted',
    coverage: 'full',
    received: 3,
    qualified: 1,
    won: 1,
    lost: 1,
    awaitingVerdict: 1,
    spam: 1,
    excludedTests: 1,
    excludedDuplicates: 2,
    wonValue: [{ currency: 'AUD', cents: 5_000, jobs: 1 }],
    wonWithoutValue: 0,
  });
  expect(october.previous).toMatchObject({
    coverage: 'partial',
    received: 1,
    note: 'Counted only from 30 Sep 2026.',
  });
  expect(october.lastYear).toMatchObject({ status: 'before_tracking', received: null, spam: null });

  const soFar = await call('enquiries.summary', { siteUid });
  expect(soFar.current).toMatchObject({
    coverage: 'full',
    received: 0,
    period: { label: '1 to 8 Dec 2026' },
  });
  expect(soFar.previous).toMatchObject({ received: 2, period: { start: '2026-11-01', end: '2026-11-08' } });
  const week = await call('enquiries.summary', { siteUid, days: 7 });
  expect([week.current.period.start, week.previous.period.end]).toEqual(['2026-12-02', '2026-12-01']);
  await expect(call('enquiries.summary', { siteUid, month: '2027-01' })).rejects.toMatchObject({
    code: 'invalid_input',
  });

  clock.set('2027-01-20T00:00:00Z');
  const january = await call('enquiries.summary', { siteUid });
  expect(january.current).toMatchObject({ status: 'not_synced', received: null });
  expect(january.previous).toMatchObject({ coverage: 'partial', note: 'Counted only up to 8 Dec 2026.' });
});

test('the command line records what a won enquiry is worth', async () => {
  const { dataDir, siteUid, service, verdicts } = await withWorker();
  const { workspace } = service.context.stores;
  for (const leadReference of ['E-1', 'E-2', 'E-2']) upsertLeadReceipt(workspace, { siteUid, leadReference });
  const told = vi.spyOn(console, 'log').mockReturnValue();
  const refused = vi.spyOn(console, 'error').mockReturnValue();
  const run = (...args: string[]) => runCommandLine(['enquiries', 'verdict', ...args, '--data-dir', dataDir]);
  await run('E-1', 'won', '--value', '950.5');
  expect(told).toHaveBeenCalledWith('Enquiry E-1 is now won, worth 950.50 AUD.');
  expect((await verdicts())['E-1']).toEqual(['won', false, 95_050]);
  expect(refused).not.toHaveBeenCalled();
  for (const args of [
    ['E-1', 'lost', '--value', '1'],
    ['E-1', 'won', '--value', '1.234'],
    ['E-2', 'won'],
    ['E-3', 'won'],
  ]) {
    refused.mockClear();
    await run(...args);
    expect(refused, args.join(' ')).toHaveBeenCalled();
  }
  process.exitCode = 0;
  expect((await verdicts())['E-1']).toEqual(['won', false, 95_050]);
});

test('a long answer lets others have their turn, and counts once all of it is stored', async () => {
  const { call, siteUid, internet, service, connect, list } = await withWorker();
  const { events, stores } = service.context;
  const receipts = Array.from({ length: 1_000 }, (_, at) => receipt(`r-${at}`));
  internet.host('leads.example.com', () => Response.json({ receipts, cursor: 'end' }));
  const sync = () => call('leads.sync', { siteUid });
  await connect();

  let totalMeanwhile: number | null | undefined;
  const endListening = events.listen(() => {
    const stored = listAllLeadReceipts(stores.workspace, siteUid).length;
    if (stored === 0 || stored === receipts.length) return;
    endListening();
    totalMeanwhile = summariseVerdicts(stores, siteUid).total;
    const source = enquirySource(stores.workspace, siteUid)!;
    storeSource(stores.workspace, siteUid, { ...source, address: 'https://other.example.com' });
  });
  await expect(sync()).rejects.toMatchObject({ code: 'conflict' });
  expect(totalMeanwhile).toBeNull();

  await connect();
  expect(await sync()).toMatchObject({ synced: 1_000, cursor: 'end' });
  expect((await list()).summary.total).toBe(1_000);
});

test('a Worker that was rebuilt at its address is read from the start once that is saved again', async () => {
  const { call, siteUid, sent, connect, list } = await withWorker();
  await connect();
  sent.push(receipt('a'), receipt('b'), receipt('c'));
  const sync = async () => (await call('leads.sync', { siteUid })).synced;
  expect(await sync()).toBe(3);
  sent.splice(0, 3, receipt('x'), receipt('y'));
  expect(await sync()).toBe(0);
  await connect();
  expect(await sync()).toBe(2);
  expect((await list()).summary.total).toBe(5);
});
