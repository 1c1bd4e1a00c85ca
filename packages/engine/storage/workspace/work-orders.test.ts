import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { all } from '../query.ts';
import { createRelease, setReleaseReadiness, signOffReleaseVerdict } from './releases.ts';
import { SITE_PURGE_MARKER_PREFIX } from './site-removal.ts';
import { updateWorkOrderStatus } from './work-order-progress.ts';
import {
  countWorkOrders,
  createWorkOrder,
  getWorkOrder,
  listActiveWorkOrdersForSite,
  listWorkOrders,
  type NewWorkOrder,
  openWorkOrders,
  setWorkOrderScope,
  type WorkOrderRow,
  type WorkOrderStatus,
} from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

const menu = { kind: 'page_refresh', title: 'Menu', playbookSlug: 'refresh', briefMd: '# Menu' } as const;
const TAKEN = 'Check existing Work Orders before opening another investigation on this page.';

function bakery(): { store: WorkspaceStore; siteUid: string } {
  const store = workspaceStore();
  return { store, siteUid: siteIn(store, { url: 'https://bakery.example/' }) };
}

function investigate(store: WorkspaceStore, siteUid: string, path = '/menu'): WorkOrderRow {
  return createWorkOrder(store, { ...menu, siteUid, targetUrls: [path], investigation: { path } });
}

test('an order starts as a draft for the whole repository, claimed by nobody', () => {
  const { store, siteUid } = bakery();
  const order = createWorkOrder(store, { ...menu, siteUid, scopeJson: '', now: '2026-03-02T08:00:00Z' });
  expect(order).toMatchObject({
    status: 'draft',
    priority_score: 0,
    target_urls_json: '[]',
    redirect_rules_json: '[]',
    facts_snapshot_json: '{}',
    acceptance_checks_json: '[]',
    claimed_by_agent: null,
    release_id: null,
    scope_json: null,
    created_at: '2026-03-02T08:00:00Z',
    updated_at: '2026-03-02T08:00:00Z',
  });
  expect(setWorkOrderScope(store, order.id, '["src/**"]')?.scope_json).toBe('["src/**"]');
  expect(setWorkOrderScope(store, order.id, null)?.scope_json).toBeNull();
  expect(setWorkOrderScope(store, 'wo_none', null)).toBeNull();
});

test('an investigation is kept with its order', () => {
  const { store, siteUid } = bakery();
  const investigation = { path: '/menu', clicks: null };
  const order = createWorkOrder(store, { ...menu, siteUid, investigation });
  expect(all(store.db, 'SELECT * FROM work_order_verification')).toEqual([
    {
      id: 1,
      site_uid: siteUid,
      work_order_id: order.id,
      kind: 'investigation',
      release_id: null,
      commit_sha: null,
      recorded_at: order.created_at,
      evidence_json: JSON.stringify(investigation),
    },
  ]);
});

test.each<[string, unknown, boolean]>([
  ['the same path', '/menu/', true],
  ['a relative path', 'menu', true],
  ['a full address with a query', 'https://BAKERY.example/menu?table=2', true],
  ['another page', '/about', false],
  ['another spelling of the host', 'http://www.bakery.example/menu', true],
  ['another site', 'https://rival.example/menu', false],
  ['an address that cannot be read', 'https://', true],
  ['a number', 7, true],
])('a second investigation of a page and an order for %s', (_, target, refused) => {
  const { store, siteUid } = bakery();
  createWorkOrder(store, { ...menu, siteUid, targetUrls: ['/about', target] as string[] });
  if (!refused) return expect(investigate(store, siteUid)).toMatchObject({ site_uid: siteUid });
  expect(() => investigate(store, siteUid)).toThrow(
    expect.objectContaining({ code: 'invalid_input', message: TAKEN }),
  );
  expect(openWorkOrders(store, siteUid).total).toBe(1);
});

test('a site under removal takes no investigation', () => {
  const { store, siteUid } = bakery();
  store.setMeta(SITE_PURGE_MARKER_PREFIX + siteUid, '{}');
  expect(() => investigate(store, siteUid)).toThrow(
    expect.objectContaining({ code: 'not_found', message: 'Site no longer exists.' }),
  );
});

test('an order is outstanding until it is cancelled or its release has a final verdict', () => {
  const { store, siteUid } = bakery();
  const release = createRelease(store, { siteUid, releaseDate: '2026-03-02', label: 'Menu' });
  const order = createWorkOrder(store, {
    ...menu,
    siteUid,
    status: 'verified_live',
    targetUrls: ['/menu'],
    releaseId: release.id,
  });
  const isOutstanding = () => openWorkOrders(store, siteUid).rows.some(({ id }) => id === order.id);

  setReleaseReadiness(store, release.id, { isFinal: false, readyDate: null });
  signOffReleaseVerdict(store, release.id, 'worked', {});
  expect(isOutstanding()).toBe(true);
  expect(listActiveWorkOrdersForSite(store, siteUid)).toEqual([]);
  expect(() => investigate(store, siteUid)).toThrow(TAKEN);

  setReleaseReadiness(store, release.id, { isFinal: true, readyDate: '2026-03-19' });
  expect(isOutstanding()).toBe(false);
  const next = investigate(store, siteUid);
  updateWorkOrderStatus(store, next.id, { status: 'cancelled' });
  expect(openWorkOrders(store, siteUid)).toEqual({ rows: [], total: 0 });
});

test('outstanding orders come newest first, the others by priority', () => {
  const { store, siteUid } = bakery();
  const add = (order: Partial<NewWorkOrder>) => createWorkOrder(store, { ...menu, siteUid, ...order });
  const low = add({ priorityScore: -2.5, now: '2026-03-03T00:00:00Z' });
  const high = add({ priorityScore: 2.5, now: '2026-03-01T00:00:00Z' });
  const middle = add({ status: 'ready', now: '2026-03-02T00:00:00Z' });
  const elsewhere = add({ siteUid: siteIn(store), priorityScore: 1 });
  expect([high, middle, elsewhere, low].map((order) => order.priority_score)).toEqual([3, 0, 1, -2]);

  expect(openWorkOrders(store, siteUid, 2)).toEqual({ rows: [low, middle], total: 3 });
  expect(listActiveWorkOrdersForSite(store, siteUid)).toEqual([high, middle, low]);
  expect(listWorkOrders(store)).toEqual([high, elsewhere, middle, low]);
  expect(listWorkOrders(store, { siteUid, status: 'ready' })).toEqual([middle]);
  expect(listWorkOrders(store, { limit: 0 })).toEqual([high]);
  expect(getWorkOrder(store, low.id)).toEqual(low);
});

test('what a limit leaves out is finished, and for agents what they cannot take', () => {
  const { store, siteUid } = bakery();
  const add = (status: WorkOrderStatus, priorityScore: number) =>
    createWorkOrder(store, { ...menu, siteUid, status, priorityScore });
  const live = add('verified_live', 9);
  const claimed = add('claimed', 5);
  const open = add('pr_open', 4);
  const ready = add('ready', 1);
  const abandoned = add('abandoned', 2);
  expect(listWorkOrders(store, { limit: 4 })).toEqual([claimed, open, abandoned, ready]);
  expect(listWorkOrders(store, { limit: 3, claimableFirst: true })).toEqual([claimed, abandoned, ready]);
  expect(listWorkOrders(store)).toEqual([live, claimed, open, abandoned, ready]);
  expect(countWorkOrders(store, { siteUid })).toBe(5);
});
