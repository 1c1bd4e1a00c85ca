import type { z } from 'zod';
import type { WorkOrderDto } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { workOrderKindSchema, workOrderStatusSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { pageKey } from '#shared/page-address.ts';
import { normalizePageUrl } from '#shared/page-url.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import { getSite, type SiteRow } from './sites.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type WorkOrderKind = z.infer<typeof workOrderKindSchema>;
export type WorkOrderStatus = z.infer<typeof workOrderStatusSchema>;

export type WorkOrderRow = WorkOrderDto;

export interface NewWorkOrder
  extends Optional<{
    id: string;
    priorityScore: number;
    /** Page addresses, absolute or relative to the site's. */
    targetUrls: readonly string[];
    redirectRules: readonly unknown[];
    factsSnapshot: object;
    acceptanceChecks: readonly unknown[];
    status: WorkOrderStatus;
    releaseId: number | null;
    now: string;
    scopeJson: string | null;
    /** The page the order opens an investigation of, with what led to it. */
    investigation: Record<string, unknown> & { path: string };
  }> {
  siteUid: string;
  kind: WorkOrderKind;
  title: string;
  playbookSlug: string;
  briefMd: string;
}

/** Not cancelled, and not settled by a release of the site whose final verdict is signed. */
const OUTSTANDING = `site_uid = :siteUid AND status <> 'cancelled' AND NOT EXISTS (
  SELECT 1 FROM site_releases AS release
  WHERE release.id = work_orders.release_id AND release.site_uid = work_orders.site_uid
    AND release.verdict_signed_at IS NOT NULL AND release.verdict IS NOT NULL
    AND release.verdict_is_final IS NOT 0
)`;

export function createWorkOrder(workspace: WorkspaceStore, order: NewWorkOrder): WorkOrderRow {
  const id = order.id ?? `wo_${uuidv7()}`;
  const now = order.now ?? isoUtcNow();
  const { siteUid, investigation } = order;
  return writeTx(workspace.db, () => {
    if (investigation) assertNotTargeted(workspace, siteUid, investigation.path);
    const row = get<WorkOrderRow>(
      workspace.db,
      `INSERT INTO work_orders (id, site_uid, kind, title, priority_score, playbook_slug, target_urls_json,
         redirect_rules_json, brief_md, facts_snapshot_json, acceptance_checks_json, status, release_id,
         scope_json, created_at, updated_at)
       VALUES (:id, :siteUid, :kind, :title, :priorityScore, :playbookSlug, :targetUrls,
         :redirectRules, :briefMd, :factsSnapshot, :acceptanceChecks, :status, :releaseId,
         :scope, :now, :now)
       RETURNING *`,
      {
        id,
        siteUid,
        kind: order.kind,
        title: order.title,
        priorityScore: Math.round(order.priorityScore ?? 0),
        playbookSlug: order.playbookSlug,
        targetUrls: JSON.stringify(order.targetUrls ?? []),
        redirectRules: JSON.stringify(order.redirectRules ?? []),
        briefMd: order.briefMd,
        factsSnapshot: JSON.stringify(order.factsSnapshot ?? {}),
        acceptanceChecks: JSON.stringify(order.acceptanceChecks ?? []),
        status: order.status ?? 'draft',
        releaseId: order.releaseId ?? null,
        scope: order.scopeJson || null,
        now,
      },
    )!;
    if (investigation) {
      run(
        workspace.db,
        `INSERT INTO work_order_verification (site_uid, work_order_id, kind, recorded_at, evidence_json)
         VALUES (:siteUid, :id, 'investigation', :now, :evidence)`,
        { siteUid, id, now, evidence: JSON.stringify(investigation) },
      );
    }
    return row;
  });
}

/** The site's outstanding orders, newest first, and how many there are beyond the limit too. */
export function openWorkOrders(
  workspace: WorkspaceStore,
  siteUid: string,
  limit?: number,
): { rows: WorkOrderRow[]; total: number } {
  const counted = get<{ total: number }>(
    workspace.db,
    `SELECT count(*) AS total FROM work_orders WHERE ${OUTSTANDING}`,
    { siteUid },
  );
  const rows = all<WorkOrderRow>(
    workspace.db,
    `SELECT * FROM work_orders WHERE ${OUTSTANDING} ORDER BY created_at DESC, id DESC LIMIT :limit`,
    { siteUid, limit: limit ?? -1 },
  );
  return { rows, total: counted!.total };
}

/** Those of the site's outstanding orders that target a page, or may do so as far as anyone can read. */
export function openWorkOrdersOnPage(
  workspace: WorkspaceStore,
  { site_uid, url }: Pick<SiteRow, 'site_uid' | 'url'>,
  path: string,
): WorkOrderRow[] {
  const page = normalizePageUrl(path);
  const siteUrl = URL.parse(url);
  return openWorkOrders(workspace, site_uid).rows.filter((order) => {
    const targets: unknown = JSON.parse(order.target_urls_json);
    return !Array.isArray(targets) || targets.some((target) => mayBePage(target, page, siteUrl));
  });
}

export interface ListedOrders
  extends Optional<{
    siteUid: string;
    status: WorkOrderStatus;
    limit: number;
    /** Keeps those that an agent can claim before all others. */
    claimableFirst: boolean;
    /** Leaves out an order that the answer can't take. Asked in the order in which they matter. */
    fits: (order: WorkOrderRow) => boolean;
  }> {}

/**
 * Orders of one or every site, the most pressing first. Where there are more than the limit, the finished ones are left
 * out before any that somebody still has to do something about.
 */
export function listWorkOrders(
  workspace: WorkspaceStore,
  { siteUid, status, limit = 200, claimableFirst = false, fits = () => true }: ListedOrders = {},
): WorkOrderRow[] {
  const kept = all<WorkOrderRow>(
    workspace.db,
    `SELECT * FROM work_orders
     WHERE (:siteUid IS NULL OR site_uid = :siteUid) AND (:status IS NULL OR status = :status)
     ORDER BY status IN ('merged', 'verified_live', 'cancelled'),
       :claimableFirst AND status NOT IN ('ready', 'abandoned'), priority_score DESC, updated_at DESC
     LIMIT :limit`,
    {
      siteUid: siteUid ?? null,
      status: status ?? null,
      claimableFirst: flag(claimableFirst),
      limit: Math.min(Math.max(limit, 1), 1000),
    },
  );
  return kept.filter(fits).sort(byPriority);
}

function byPriority(a: WorkOrderRow, b: WorkOrderRow): number {
  return (
    b.priority_score - a.priority_score ||
    (a.updated_at < b.updated_at ? 1 : a.updated_at > b.updated_at ? -1 : 0)
  );
}

/** How many orders there are of one or every site, in one status or all. */
export function countWorkOrders(
  { db }: WorkspaceStore,
  { siteUid, status }: Pick<ListedOrders, 'siteUid' | 'status'>,
): number {
  return get<{ orders: number }>(
    db,
    `SELECT count(*) AS orders FROM work_orders
     WHERE (:siteUid IS NULL OR site_uid = :siteUid) AND (:status IS NULL OR status = :status)`,
    { siteUid: siteUid ?? null, status: status ?? null },
  )!.orders;
}

/** Every site's orders that wait until no release freezes their pages. */
export function listHeldWorkOrders({ db }: WorkspaceStore): WorkOrderRow[] {
  return all(db, "SELECT * FROM work_orders WHERE status = 'held_freeze'");
}

/** The site's orders that are neither live nor cancelled, the most pressing first. */
export function listActiveWorkOrdersForSite(workspace: WorkspaceStore, siteUid: string): WorkOrderRow[] {
  return all(
    workspace.db,
    `SELECT * FROM work_orders WHERE site_uid = :siteUid AND status NOT IN ('verified_live', 'cancelled')
     ORDER BY priority_score DESC, updated_at DESC`,
    { siteUid },
  );
}

export function getWorkOrder(workspace: WorkspaceStore, id: string): WorkOrderRow | null {
  return get(workspace.db, 'SELECT * FROM work_orders WHERE id = :id', { id });
}

export { getWorkOrder as getWorkOrderById };

export function requireWorkOrder(workspace: WorkspaceStore, id: string): WorkOrderRow {
  const order = getWorkOrder(workspace, id);
  if (!order) throw new AppError('not_found', `Work Order ${id} not found.`);
  return order;
}

/** Limits which files a change may touch, or with null lifts the limit. */
export function setWorkOrderScope(
  workspace: WorkspaceStore,
  id: string,
  scopeJson: string | null,
): WorkOrderRow | null {
  const now = isoUtcNow();
  return writeTx(workspace.db, () =>
    get<WorkOrderRow>(
      workspace.db,
      'UPDATE work_orders SET scope_json = :scopeJson, updated_at = :now WHERE id = :id RETURNING *',
      { id, scopeJson, now },
    ),
  );
}

/** Refuses a page that an outstanding order targets, or may target as far as anyone can read. */
function assertNotTargeted(workspace: WorkspaceStore, siteUid: string, path: string): void {
  const site = getSite(workspace, siteUid);
  if (!site) throw new AppError('not_found', 'Site no longer exists.');
  if (openWorkOrdersOnPage(workspace, site, path).length > 0) {
    throw new AppError(
      'invalid_input',
      'Check existing Work Orders before opening another investigation on this page.',
    );
  }
}

function mayBePage(target: unknown, page: string, siteUrl: URL | null): boolean {
  const url = siteUrl && typeof target === 'string' ? URL.parse(target, siteUrl) : null;
  if (!siteUrl || !url) return true;
  // The site answers with and without "www.", and with either scheme.
  return pageKey(url.origin) === pageKey(siteUrl.origin) && normalizePageUrl(url.pathname) === page;
}
