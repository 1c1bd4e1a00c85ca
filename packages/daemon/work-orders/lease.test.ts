import { expect, test } from 'vitest';
import { listWorkOrderEvents } from '#engine/storage/control/work-order-events.ts';
import { getWorkOrderLease } from '#engine/storage/control/work-order-leases.ts';
import { releaseWorkOrderClaim } from '#engine/storage/workspace/work-order-claims.ts';
import { createWorkOrder, getWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { endLease, renewLease, takeLease } from './lease.ts';
import { logEvent } from './log-event.ts';

const AGENT = { name: 'a', tokenId: 'token-a' };
const OTHER = { name: 'b', tokenId: 'token-b' };

test('a lease is whole in both databases, whatever fails between them', async () => {
  const stores = await openWorkspace();
  const { control, workspace } = stores;
  const { id } = createWorkOrder(workspace, {
    ...{ siteUid: siteIn(workspace), kind: 'page_refresh', title: 'Prices', playbookSlug: 'page-refresh' },
    ...{ briefMd: '', status: 'ready' },
  });
  const lease = () => getWorkOrderLease(control, id);
  const end = (agentId?: string) =>
    endLease(
      stores,
      id,
      () => releaseWorkOrderClaim(workspace, id, agentId),
      () => logEvent(stores, getWorkOrder(workspace, id)!, 'owner', 'release'),
    );

  takeLease(stores, id, AGENT, { ref: 'main', commit: 'c1' });
  const taken = { token_id: 'token-a', holder: 'a', base_ref: 'main', base_commit: 'c1' };
  expect(lease()).toMatchObject(taken);
  expect(() => takeLease(stores, id, OTHER, { ref: null, commit: null })).toThrow('cannot be claimed');
  expect(() => end('b')).toThrow('is claimed by "a"');
  expect(lease()).toMatchObject(taken);

  control.db.exec(
    `CREATE TRIGGER full BEFORE DELETE ON work_order_leases BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  expect(() => end()).toThrow('full');
  expect(listWorkOrderEvents(control, id)).toEqual([]);
  expect(getWorkOrder(workspace, id)).toMatchObject({ status: 'claimed', lease_token_id: 'token-a' });
  control.db.exec('DROP TRIGGER full');

  // As after a crash between the two writes.
  control.db.exec('DELETE FROM work_order_leases');
  renewLease(stores, id, AGENT, 8);
  expect(lease()).toMatchObject({ ...taken, base_ref: null });
  expect(end()).toMatchObject({ status: 'ready', claimed_by_agent: null, lease_token_id: null });
  expect(lease()).toBeNull();
  expect(listWorkOrderEvents(control, id)).toMatchObject([{ kind: 'release' }]);
  takeLease(stores, id, OTHER, { ref: null, commit: 'c2' });
  expect(lease()).toMatchObject({ token_id: 'token-b', base_commit: 'c2' });
});
