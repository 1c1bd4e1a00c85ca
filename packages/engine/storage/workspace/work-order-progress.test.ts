import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import { createRelease, getRelease, type NewRelease, signOffReleaseVerdict } from './releases.ts';
import {
  markWorkOrderMerged,
  submitWorkOrder,
  updateWorkOrderStatus,
  updateWorkOrderVerification,
} from './work-order-progress.ts';
import { createWorkOrder, getWorkOrder, type WorkOrderRow, type WorkOrderStatus } from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

function orderIn(store: WorkspaceStore, status: WorkOrderStatus = 'ready'): WorkOrderRow {
  return createWorkOrder(store, {
    siteUid: siteIn(store),
    kind: 'page_refresh',
    title: 'Menu',
    playbookSlug: 'refresh',
    briefMd: '',
    status,
  });
}

test('a submission keeps what it leaves out, and clears a result given as null', () => {
  const store = workspaceStore();
  const { id } = orderIn(store);
  const first = submitWorkOrder(store, id, {
    branchName: 'menu',
    commitSha: 'abc',
    claimAuditJson: '{ "passed": true }',
    canaryResultJson: { pages: [] },
  });
  expect(first).toMatchObject({
    status: 'submitted',
    branch_name: 'menu',
    commit_sha: 'abc',
    claim_audit_json: '{ "passed": true }',
    canary_result_json: '{"pages":[]}',
  });
  const second = submitWorkOrder(store, id, { status: 'needs_input', commitSha: '', claimAuditJson: null });
  expect(second).toEqual({
    ...first,
    status: 'needs_input',
    claim_audit_json: null,
    updated_at: second.updated_at,
  });
  expect(() => submitWorkOrder(store, id, { commitSha: 'def', claimAuditJson: '{' })).toThrow(
    expect.objectContaining({ code: 'invalid_input', message: 'claimAuditJson must be valid JSON.' }),
  );
  expect(getWorkOrder(store, id)).toEqual(second);
});

test.each<WorkOrderStatus>(['draft', 'held_freeze', 'pr_open', 'merged', 'abandoned', 'cancelled'])(
  'nothing can be submitted from %s',
  (status) => {
    const store = workspaceStore();
    const { id } = orderIn(store, status);
    expect(() => submitWorkOrder(store, id, {})).toThrow(
      `Work Order ${id} cannot be submitted from status "${status}".`,
    );
  },
);

test('a verification can clear results, a status change cannot', () => {
  const store = workspaceStore();
  const { id } = orderIn(store);
  const checked = updateWorkOrderVerification(store, id, {
    claimAuditJson: { passed: true },
    canaryResultJson: { pages: [] },
    urlInspectionJson: [],
  });
  expect(checked).toMatchObject({ status: 'ready', url_inspection_json: '[]' });
  const moved = updateWorkOrderStatus(store, id, { status: 'pr_open', claimAudit: null, canaryResult: 0 });
  expect(moved).toMatchObject({
    status: 'pr_open',
    claim_audit_json: '{"passed":true}',
    canary_result_json: '0',
  });
  expect(updateWorkOrderVerification(store, id, { claimAuditJson: null })).toMatchObject({
    status: 'pr_open',
    claim_audit_json: null,
    canary_result_json: '0',
  });
  expect(updateWorkOrderStatus(store, 'wo_none', { status: 'ready' })).toBeNull();
  expect(() => updateWorkOrderVerification(store, 'wo_none', {})).toThrow('Work Order wo_none not found.');
});

test('whatever moves an order on leaves what it is not given', () => {
  const store = workspaceStore();
  const { id, site_uid: siteUid } = orderIn(store);
  const full = updateWorkOrderStatus(store, id, {
    status: 'claimed',
    branchName: 'menu',
    commitSha: 'abc',
    prUrl: 'https://code.example/1',
    claimAudit: { passed: true },
    canaryResult: ['ok'],
    urlInspection: { indexed: false },
    releaseId: createRelease(store, { siteUid, releaseDate: '2026-03-02', label: 'Menu' }).id,
  });
  expect(full).toMatchObject({
    branch_name: 'menu',
    commit_sha: 'abc',
    pr_url: 'https://code.example/1',
    claim_audit_json: '{"passed":true}',
    canary_result_json: '["ok"]',
    url_inspection_json: '{"indexed":false}',
    release_id: 1,
  });
  const moved = [
    updateWorkOrderStatus(store, id, { status: 'ready' })!,
    submitWorkOrder(store, id, {}),
    updateWorkOrderVerification(store, id, {}),
    markWorkOrderMerged(store, id),
  ];
  expect(moved.map(({ status }) => status)).toEqual(['ready', 'submitted', 'submitted', 'merged']);
  for (const { status, updated_at, ...rest } of moved) {
    expect({ ...rest, status, updated_at }).toEqual({ ...full, status, updated_at });
  }
});

/** An order submitted at one commit and linked to a release logged for its pull request. */
function releasedOrder(store: WorkspaceStore, release: Partial<NewRelease> = {}) {
  const { id, site_uid: siteUid } = orderIn(store);
  const { id: releaseId } = createRelease(store, {
    siteUid,
    releaseDate: '2026-03-02',
    label: 'Menu',
    commitSha: 'submitted',
    detectionSource: 'pr_merge',
    issues: [id],
    ...release,
  });
  const order = updateWorkOrderStatus(store, id, { status: 'pr_open', commitSha: 'submitted', releaseId })!;
  return { order, releaseId };
}

test('the release of a merge follows to the merged commit', () => {
  const store = workspaceStore();
  const { order, releaseId } = releasedOrder(store);
  expect(markWorkOrderMerged(store, order.id, { commitSha: 'merged' })).toMatchObject({
    status: 'merged',
    commit_sha: 'merged',
    release_id: releaseId,
  });
  expect(getRelease(store, releaseId)?.commit_sha).toBe('merged');
});

test.each<[string, Partial<NewRelease>, ((store: WorkspaceStore, order: WorkOrderRow) => void)?]>([
  ['was logged by hand', { detectionSource: 'manual' }],
  ['is at another commit than the order', { commitSha: 'other' }],
  ['does not carry the order', { issues: ['wo_other'] }],
  [
    'has a verdict',
    {},
    (store, order) => signOffReleaseVerdict(store, order.release_id!, 'inconclusive', {}),
  ],
  [
    'is confirmed as deployed',
    {},
    (store, order) =>
      run(
        store.db,
        `INSERT INTO work_order_verification
           (site_uid, work_order_id, kind, release_id, recorded_at, evidence_json)
         VALUES (:siteUid, :id, 'deployment', :releaseId, '2026-03-03T00:00:00Z', '{}')`,
        { siteUid: order.site_uid, id: order.id, releaseId: order.release_id },
      ),
  ],
])('a release that %s keeps its commit, and the order its own', (_, release, prepare) => {
  const store = workspaceStore();
  const { order, releaseId } = releasedOrder(store, release);
  prepare?.(store, order);
  const before = getRelease(store, releaseId);
  expect(() => markWorkOrderMerged(store, order.id, { commitSha: 'merged' })).toThrow(
    expect.objectContaining({
      code: 'conflict',
      message: 'The linked release has a different revision. Review the release before recording this merge.',
    }),
  );
  expect(getRelease(store, releaseId)).toEqual(before);
  expect(getWorkOrder(store, order.id)).toEqual(order);

  // Without a commit, or with the release's own, there is nothing to reconcile.
  expect(markWorkOrderMerged(store, order.id)).toMatchObject({ status: 'merged', commit_sha: 'submitted' });
  markWorkOrderMerged(store, order.id, { commitSha: before!.commit_sha });
  expect(getRelease(store, releaseId)).toEqual(before);
});
