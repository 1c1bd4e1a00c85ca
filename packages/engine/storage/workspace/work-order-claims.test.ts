/*
 * Checks who may claim, renew and release a work order, and what the sweep does to leases that
 * have ended. Most cases run on a fixed clock, which makes the lease times exact. The last one has
 * two worker threads claim the same orders through their own connections to one database file, to
 * show that each order goes to a single agent.
 */
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  claimWorkOrder,
  expireStaleWorkOrderLeases,
  releaseWorkOrderClaim,
  renewWorkOrderLease,
  setWorkOrderLeaseRecord,
} from './work-order-claims.ts';
import { createWorkOrder, getWorkOrder, listWorkOrders, type WorkOrderStatus } from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

// Only `Date` is faked, so real timers and worker threads go on as usual. The 900 milliseconds
// show that stored times are cut to the whole second: a claim made now is stored as 08:00:00.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-02T08:00:00.900Z') });
});
afterEach(() => vi.useRealTimers());

/**
 * Without a `siteUid`, the default calls `siteIn` anew for each order. Pass one when several
 * orders must share a site.
 */
function orderIn(store: WorkspaceStore, status: WorkOrderStatus = 'ready', siteUid = siteIn(store)): string {
  return createWorkOrder(store, {
    siteUid,
    kind: 'page_refresh',
    title: 'Menu',
    playbookSlug: 'refresh',
    briefMd: '',
    status,
  }).id;
}

test('a claim lasts its hours, and the holder may claim or renew again', () => {
  const store = workspaceStore();
  const id = orderIn(store);
  expect(claimWorkOrder(store, id, 'ada')).toMatchObject({
    status: 'claimed',
    claimed_by_agent: 'ada',
    claimed_at: '2026-03-02T08:00:00Z',
    lease_expires_at: '2026-03-02T12:00:00Z',
  });
  vi.setSystemTime('2026-03-02T09:00:00Z');
  // A quarter of an hour is raised to the shortest lease of one hour, so the end is 10:00, earlier
  // than the 12:00 of the first claim. A repeated claim counts from now and can shorten the lease.
  expect(claimWorkOrder(store, id, 'ada', 0.25)).toMatchObject({
    claimed_at: '2026-03-02T08:00:00Z',
    lease_expires_at: '2026-03-02T10:00:00Z',
  });
  // Here 1.5 hours from 09:00 is within the bounds and gives 10:30. The huge number below is cut
  // to 168 hours, exactly seven days on.
  expect(renewWorkOrderLease(store, id, 'ada', 1.5)).toMatchObject({
    claimed_at: '2026-03-02T08:00:00Z',
    lease_expires_at: '2026-03-02T10:30:00Z',
  });
  // An agent that never comes back must not keep the order for good.
  expect(renewWorkOrderLease(store, id, 'ada', 1e300).lease_expires_at).toBe('2026-03-09T09:00:00Z');
});

test('a lease that has ended still holds until the sweep, which leaves who held it', () => {
  const store = workspaceStore();
  const id = orderIn(store);
  claimWorkOrder(store, id, 'ada');
  expect(expireStaleWorkOrderLeases(store, '2026-03-02T11:59:59Z')).toBe(0);
  vi.setSystemTime('2026-03-02T13:00:00Z');
  // The lease ended an hour ago, yet claiming looks at the status and not at the time, so the
  // order is still taken.
  expect(() => claimWorkOrder(store, id, 'ben')).toThrow('cannot be claimed from status "claimed"');

  // A lease that ends at the very moment of the sweep counts as ended. The second sweep finds
  // nothing, as the order is no longer `claimed`.
  expect(expireStaleWorkOrderLeases(store, '2026-03-02T12:00:00Z')).toBe(1);
  expect(expireStaleWorkOrderLeases(store)).toBe(0);
  expect(getWorkOrder(store, id)).toMatchObject({ status: 'abandoned', claimed_by_agent: 'ada' });
  expect(() => renewWorkOrderLease(store, id, 'ada')).toThrow('expected status "claimed" owned by "ada"');
  // The sweep left `claimed_at` in place and a claim only fills it when it is null, so the time of
  // the first claim remains. The lease itself runs four hours from 13:00.
  expect(claimWorkOrder(store, id, 'ben')).toMatchObject({
    claimed_by_agent: 'ben',
    claimed_at: '2026-03-02T08:00:00Z',
    lease_expires_at: '2026-03-02T17:00:00Z',
  });
});

test('an agent hands back only its own claim, the owner any', () => {
  const store = workspaceStore();
  const id = orderIn(store);
  claimWorkOrder(store, id, 'ada');
  expect(() => releaseWorkOrderClaim(store, id, 'ben')).toThrow(
    `Work Order ${id} is claimed by "ada", not "ben".`,
  );
  // Without an agent id the holder is not compared, and the release clears the claim columns that
  // the sweep would have kept.
  expect(releaseWorkOrderClaim(store, id)).toMatchObject({
    status: 'ready',
    claimed_by_agent: null,
    claimed_at: null,
    lease_expires_at: null,
  });
  expect(() => releaseWorkOrderClaim(store, id)).toThrow('is in status "ready" and cannot be released');
});

test('the end of a lease forgets its token but not where the work started', () => {
  const store = workspaceStore();
  const id = orderIn(store);
  setWorkOrderLeaseRecord(store, id, { tokenId: 'token-1', baseCommit: 'abc' });
  setWorkOrderLeaseRecord(store, id, null);
  expect(getWorkOrder(store, id)).toMatchObject({ lease_token_id: null, base_commit: 'abc' });
});

test('an order that is missing or not on offer cannot be claimed', () => {
  const store = workspaceStore();
  expect(() => claimWorkOrder(store, 'wo_none', 'ada')).toThrow(
    expect.objectContaining({ code: 'not_found', message: 'Work Order wo_none not found.' }),
  );
  for (const status of ['draft', 'submitted', 'held_freeze', 'merged', 'cancelled'] as const) {
    expect(() => claimWorkOrder(store, orderIn(store, status), 'ada')).toThrow(
      expect.objectContaining({ code: 'conflict' }),
    );
  }
});

/** Claims every order on a connection and thread of its own, each at the same moment as the other claimant. */
async function claimEach(file: string, ids: string[], agent: string, arrived: Int32Array): Promise<number> {
  // The worker runs this text as a module of its own, so it shares no imports with the test. Both
  // claimants add to one counter before each order and spin until it reaches twice the orders
  // begun: 2 for the first, 4 for the second. Neither can therefore run ahead. A `conflict` is a
  // lost race; other errors are thrown on and end the worker.
  const script = `
    import { parentPort, workerData } from 'node:worker_threads';
    import { claimWorkOrder } from '#engine/storage/workspace/work-order-claims.ts';
    import { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
    const { file, ids, agent, arrived } = workerData;
    const store = new WorkspaceStore(file);
    let won = 0;
    ids.forEach((id, index) => {
      Atomics.add(arrived, 0, 1);
      while (Atomics.load(arrived, 0) < 2 * (index + 1));
      try {
        claimWorkOrder(store, id, agent);
        won += 1;
      } catch (error) {
        if (error.code !== 'conflict') throw error;
      }
    });
    store.close();
    parentPort.postMessage(won);`;
  // The script uses `import`, which evaluated code may do only when it is read as a module.
  const worker = new Worker(script, {
    eval: true,
    execArgv: ['--input-type=module'],
    workerData: { file, ids, agent, arrived },
  });
  // An error in the worker rejects this wait, so the test fails instead of hanging.
  const [won] = await once(worker, 'message');
  return won;
}

test('of two agents that claim at once, one gets the order', async () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const ids = Array.from({ length: 50 }, () => orderIn(store, 'ready', siteUid));
  // Four bytes hold one counter. Shared memory is needed because a plain array would be copied
  // into each worker, and each would then wait for the other forever.
  const arrived = new Int32Array(new SharedArrayBuffer(4));
  // Both must be started before either is awaited, since each spins until the other arrives.
  const [ada, ben] = await Promise.all([
    claimEach(store.filePath, ids, 'ada', arrived),
    claimEach(store.filePath, ids, 'ben', arrived),
  ]);
  // Each order was won once: a double win would make the sum larger than 50, and an order that
  // both lost would make it smaller.
  expect(ada + ben).toBe(ids.length);
  const held = listWorkOrders(store, { siteUid, status: 'claimed' });
  expect(held.filter((order) => order.claimed_by_agent === 'ada')).toHaveLength(ada);
  expect(held).toHaveLength(ids.length);
});
