import { expect, test } from 'vitest';
import { getWorkOrderLease, saveWorkOrderLease } from '#engine/storage/control/work-order-leases.ts';
import { addSubmission, changeSubmission } from '#engine/storage/control/work-order-submissions.ts';
import { createRelease, setReleaseFreeze } from '#engine/storage/workspace/releases.ts';
import { getWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

async function openOrder() {
  const world = await startWorld();
  const siteUid = siteIn(world.service.context.stores.workspace);
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
  });
  return { world, siteUid, id: workOrder.id, ada: agentIn(world, 'Ada'), ben: agentIn(world, 'Ben') };
}

test('an order is in one agent’s hands until its hours are over, and the owner can take it back', async () => {
  const { world, id, ada, ben } = await openOrder();
  const { control } = world.service.context.stores;
  const both = await Promise.allSettled(
    [ada, ben].map((agent) => agent.call('workOrders.claim', { id, action: 'claim', idempotencyKey: 'k' })),
  );
  const other = { code: 'conflict', details: { reason: 'leased_to_other' } };
  expect(both).toMatchObject([{ status: 'fulfilled' }, { status: 'rejected', reason: other }]);
  await expect(ben.call('workOrders.cancel', { id })).rejects.toMatchObject(other);
  await expect(ben.call('workOrders.claim', { id, action: 'release' })).rejects.toMatchObject({
    code: 'conflict',
  });
  await expect(ben.call('workOrders.claim', { id, action: 'claim', agentId: ada.id })).rejects.toMatchObject({
    code: 'forbidden',
  });

  await ada.call('workOrders.attachPr', { id, prUrl: 'https://github.com/acme/site/pull/7' });
  await world.clock.sleep(4 * HOUR_MS);
  expect(await ada.call('workOrders.claim', { id, action: 'claim' })).toMatchObject({
    workOrder: { pr_url: expect.stringContaining('/7') },
  });
  await world.clock.sleep(4 * HOUR_MS);
  expect(await ben.call('workOrders.claim', { id, action: 'claim' })).toMatchObject({
    workOrder: { status: 'claimed', claimed_by_agent: 'Ben', lease_token_id: ben.id, pr_url: null },
  });
  await ben.call('workOrders.ask', { id, question: 'With GST?' });
  const { ask } = await askBridge(world);
  expect(await ask('workOrders.submission', { id })).toMatchObject({
    workOrder: { status: 'needs_input' },
    lease: { holder: 'Ben', tokenId: ben.id },
  });
  // Nobody comes back for the answer, also when the hours are over.
  await world.clock.sleep(4 * HOUR_MS);
  expect((await ask('workOrders.submission', { id })).lease).toBeNull();
  expect(await ask('workOrders.releaseLease', { id })).toMatchObject({ workOrder: { status: 'ready' } });
  expect(getWorkOrderLease(control, id)).toBeNull();

  await ada.call('workOrders.claim', { id, action: 'claim' });
  const cancelled = await ask('workOrders.cancel', { id, reason: ' Sold ' });
  expect(cancelled).toMatchObject({ workOrder: { status: 'cancelled' }, cancelledJobId: null });
  const { events, lease } = await ask('workOrders.submission', { id });
  expect(events.map(({ kind }) => kind)).toEqual([
    ...['lease', 'attach_pr', 'lease', 'lease'],
    ...['ask', 'release', 'lease', 'cancel'],
  ]);
  expect(events.at(-1)).toMatchObject({ actor: 'owner', body: { reason: 'Sold' } });
  expect(lease).toBeNull();
  await expect(ada.call('workOrders.ask', { id, question: 'Why?' })).rejects.toThrow('was cancelled');
});

test('a pull request that the owner names before anybody has the order stays until the order is given back', async () => {
  const { world, id, ada } = await openOrder();
  const { ask } = await askBridge(world);
  const prUrl = 'https://github.com/acme/site/pull/7';
  await ask('workOrders.attachPr', { id, prUrl });
  const claim = async (action: 'claim' | 'release') =>
    (await ada.call('workOrders.claim', { id, action })).workOrder.pr_url;
  expect([await claim('claim'), await claim('release')]).toEqual([prUrl, null]);
});

test('a lease that was taken while the clock was a year ahead ends soon after it is set right', async () => {
  const { world, id, ada, ben } = await openOrder();
  const now = new Date();
  world.clock.set('2027-12-01T09:00:00Z');
  await ada.call('workOrders.claim', { id, action: 'claim' });
  await ada.call('workOrders.submit', { id, summary: 'Call 0400 000 000', async: false });
  world.clock.set(now);
  await world.call('runs.runDue', { async: false });
  await expect(ben.call('workOrders.cancel', { id })).rejects.toThrow('Somebody else has the lease');
  await ada.call('workOrders.submit', { id, summary: 'Call 0400 000 001', async: false });
  const { submission } = await ada.call('workOrders.submission', { id });
  expect(submission).toMatchObject({ summary: 'Call 0400 000 001' });
  await world.clock.sleep(4 * HOUR_MS);
  expect((await ben.call('workOrders.cancel', { id })).workOrder.status).toBe('cancelled');
});

test('an order that nobody has claimed is anybody’s, though a claim was cut short', async () => {
  const { world, id, ada, ben } = await openOrder();
  const { control, workspace } = world.service.context.stores;
  await ada.call('workOrders.claim', { id, action: 'claim' });
  const lease = getWorkOrderLease(control, id)!;
  await ada.call('workOrders.claim', { id, action: 'release' });
  // The control database has the lease, and the workspace never got the claim.
  saveWorkOrderLease(control, {
    ...{ workOrderId: id, siteUid: lease.site_uid, tokenId: ada.id, holder: 'Ada', now: lease.leased_at },
    ...{ baseRef: null, baseCommit: null },
  });
  expect(getWorkOrder(workspace, id)).toMatchObject({ status: 'ready' });
  expect((await ben.call('workOrders.claim', { id, action: 'claim' })).workOrder.claimed_by_agent).toBe(
    'Ben',
  );
  expect(getWorkOrderLease(control, id)).toMatchObject({ token_id: ben.id });
});

test('whoever never heard that an order was claimed or released can ask again', async () => {
  const { world, id, ada } = await openOrder();
  const { db } = world.service.context.stores.workspace;
  for (const action of ['claim', 'release'] as const) {
    const ask = () => ada.call('workOrders.claim', { id, action, idempotencyKey: action });
    // As when the service ends before the answer is kept.
    db.exec(`CREATE TRIGGER cut BEFORE INSERT ON operation_receipt BEGIN SELECT RAISE(ABORT, 'cut'); END`);
    await expect(ask()).rejects.toThrow();
    db.exec('DROP TRIGGER cut');
    expect(await ask()).toMatchObject({ workOrder: { status: action === 'claim' ? 'claimed' : 'ready' } });
  }
});

test('an order is free once the token of the agent that has it is revoked', async () => {
  const { world, id, ada, ben } = await openOrder();
  await ada.call('workOrders.claim', { id, action: 'claim', leaseHours: 168 });
  await expect(ben.call('workOrders.claim', { id, action: 'claim' })).rejects.toThrow('Somebody else');
  await world.call('mcp.tokens.revoke', { profileId: ada.id });
  expect(await ben.call('workOrders.claim', { id, action: 'claim' })).toMatchObject({
    workOrder: { claimed_by_agent: 'Ben', lease_token_id: ben.id },
  });
});

test('an agent that asks without end keeps the owner neither from the Inbox nor from the order', async () => {
  const { world, id, ada } = await openOrder();
  for (let count = 0; count < 50; count += 1) {
    await ada.call('workOrders.ask', { id, question: `${count} ${'é'.repeat(90_000)}` });
  }
  expect((await world.call('inbox.list')).items.length).toBeGreaterThanOrEqual(50);
  const { events } = await world.call('workOrders.submission', { id });
  expect(events.length).toBeGreaterThan(30);
  expect(events.at(-1)!.body.question).toMatch(/^49 /);
});

test('whoever waits is told the moment the owner answers, and also when nothing happens', async () => {
  const { world, id, ada } = await openOrder();
  await ada.call('workOrders.claim', { id, action: 'claim' });
  const { event } = await ada.call('workOrders.ask', { id, question: 'With GST?' });
  const waiting = ada.call('workOrders.wait', { id, sinceStatus: 'needs_input', timeoutMs: 60_000 });
  await world.call('workOrders.answer', { id, eventId: event.id, answer: 'Yes' });
  expect(await waiting).toMatchObject({ changed: true, timedOut: false, workOrder: { status: 'claimed' } });
  expect(await ada.call('workOrders.wait', { id, timeoutMs: 0 })).toMatchObject({
    ...{ changed: false, timedOut: true, submission: null, openQuestion: null },
  });
  // The service's end doesn't wait for who waits.
  const late = ada.call('workOrders.wait', { id, timeoutMs: HOUR_MS });
  await world.service.stop();
  expect(await late.catch(() => 'over')).toBeDefined();
});

test('the scheduled run ends leases, and gives out held orders once nothing freezes their pages', async () => {
  const { world, siteUid, id, ada } = await openOrder();
  const { workspace } = world.service.context.stores;
  const releaseDate = new Date().toISOString().slice(0, 10);
  const release = createRelease(workspace, {
    ...{ siteUid, releaseDate, label: 'Prices', affectedPrefixes: ['/prices'], freezeActive: true },
  });
  const { workOrder: held } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Prices', targetUrls: ['/prices'] },
  });
  const statuses = async () =>
    (await world.call('workOrders.list', { siteUid })).workOrders.map((order) => [order.title, order.status]);
  await ada.call('workOrders.claim', { id, action: 'claim', leaseHours: 0.5 });
  await world.clock.sleep(HOUR_MS);
  const { result } = await world.call('runs.runDue', { async: false });
  expect(result).toMatchObject({ expiredWorkOrderLeases: 1 });
  expect(Object.fromEntries(await statuses())).toEqual({ Menu: 'abandoned', Prices: 'held_freeze' });
  setReleaseFreeze(workspace, release.id, false);
  await world.call('runs.runDue', { async: false });
  expect(held.status).toBe('held_freeze');
  expect(Object.fromEntries(await statuses())).toEqual({ Menu: 'abandoned', Prices: 'ready' });
});

test('checked work stays with the agent who submitted it, though nobody has the lease any more', async () => {
  const { world, siteUid, id, ada, ben } = await openOrder();
  const { workOrder } = await ada.call('workOrders.submit', { id, summary: 'Wrote the menu.', async: false });
  expect(workOrder).toMatchObject({ status: 'pr_open', lease_token_id: null });
  // Handed in by another while the check ran.
  addSubmission(world.service.context.stores.control, {
    ...{ workOrderId: id, siteUid, tokenId: ben.id, actor: `agent:${ben.id}`, status: 'refused' },
    ...{ baseCommit: null, headCommit: null, branchName: null, summary: null, now: isoUtcNow() },
    ...{ changedFiles: ['.env'], outOfScope: ['.env'] },
  });
  const others = { details: { reason: 'submitted_by_other' } };
  const prUrl = 'https://github.com/acme/site/pull/1';
  await expect(ben.call('workOrders.attachPr', { id, prUrl })).rejects.toMatchObject(others);
  await expect(ben.call('workOrders.cancel', { id })).rejects.toMatchObject(others);
  expect((await ada.call('workOrders.attachPr', { id, prUrl })).workOrder.pr_url).toBe(prUrl);
});

test('what a check found is kept when the service ends right after the order has moved on', async () => {
  const { world, id, ada } = await openOrder();
  const { submission } = await ada.call('workOrders.submit', { id, summary: 'Wrote it.', async: false });
  changeSubmission(world.service.context.stores.control, submission.id, { status: 'running' });
  await world.call('runs.runDue', { async: false });
  expect(await ada.call('workOrders.submission', { id })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { status: 'finished', build: { outcome: 'not_checked' }, claimAudit: { passed: true } },
  });
});
