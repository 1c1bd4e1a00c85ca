import { getLatestResult } from '#engine/storage/control/work-order-submissions.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { addToRelease, getRelease, releasePages } from '#engine/storage/workspace/releases.ts';
import {
  listScheduledUrlInspections,
  type ScheduledUrlInspectionRow,
  scheduleUrlInspection,
} from '#engine/storage/workspace/scheduled-url-inspections.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import {
  addWorkOrderEvidence,
  listWorkOrderEvidence,
} from '#engine/storage/workspace/work-order-evidence.ts';
import { updateWorkOrderVerification } from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { endNoIndexFinding } from '../../crawl/hidden-pages.ts';
import { checkLivePage } from '../../live-checks/check-live-page.ts';
import { withResults } from '../../live-checks/page-results.ts';
import type { ServiceContext } from '../../service-context.ts';
import { requireOwnPage } from '../../sites/require-page.ts';
import { requireSite } from '../../sites/require-site.ts';
import { mayLack } from '../may-lack.ts';
import { mayStayHidden } from '../may-stay-hidden.ts';
import { requireOrderOf } from '../require-order.ts';
import { isTarget, targetAddress } from '../targets.ts';
import { checkChange } from './check-change.ts';
import { deploymentOf, type Expectation, type LiveEvidence, livePages } from './live-pages.ts';

type Input = DaemonInput<'canary.verify'>;

/** By then, Google has mostly seen a changed page. */
const INSPECT_AFTER_HOURS = 72;

/** What shows that the page itself is open to searches. */
const SHOWS_IT_OPEN: readonly CanaryCheck[] = ['httpStatusOk', 'finalUrl', 'robotsAiCrawlersOk'];

/** Looks at a page of the site now, and has Google asked about it later. For an order it is evidence that it is live. */
export async function verifyPage(
  service: ServiceContext,
  input: Input,
): Promise<DaemonOutput<'canary.verify'>> {
  const { control, workspace } = service.stores;
  const site = requireSite(workspace, input);
  const orderOf = () => (input.workOrderId ? requireOrderOf(workspace, site, input.workOrderId) : null);
  const asked = orderOf();
  const url = targetAddress(site, requireOwnPage(site, input.url, 'url'))!;
  const expectedH1 = input.expectedH1?.trim() || undefined;
  const expectedCanonical = input.expectedCanonical?.trim() || undefined;
  const mayBeHidden = asked !== null && mayStayHidden(workspace, asked, url);
  const look = checkLivePage(service, {
    url,
    siteUrl: site.url,
    expectedH1,
    expectedCanonical,
    mayBeHidden,
    mayLeadOn: asked?.kind === 'consolidation_redirect',
    mayLack: asked ? mayLack(asked, getLatestResult(control, asked.id)?.before) : undefined,
  });
  const ofChange = asked && isTarget(site, asked, url) ? checkChange(service, asked) : [];
  const [page, change] = await Promise.all([look, ofChange]);
  const seen = { ...page, passed: page.passed && change.length === 0, checks: [...change, ...page.checks] };

  return joinWrites(workspace.db, () => {
    // The site may have been removed while its page was looked at.
    requireSite(workspace, { siteUid: site.site_uid });
    if (!mayBeHidden && SHOWS_IT_OPEN.every((name) => hasPassed(seen, name))) {
      endNoIndexFinding(workspace, site.site_uid, url);
    }
    const order = orderOf();
    const booked =
      input.scheduleUrlInspection72h === false ? null : bookInspection(workspace, site, foundAt(seen), order);
    const result = {
      ...seen,
      scheduledInspectionId: booked?.id ?? null,
      scheduledInspectionDueAt: booked?.due_at ?? null,
    };
    const expectations: Expectation[] = [
      ...(expectedH1 ? (['expectedH1'] as const) : []),
      ...(expectedCanonical ? (['expectedCanonical'] as const) : []),
    ];
    if (order) keepResult(workspace, site, order, result, expectations, booked);
    return result;
  });
}

/** Where the page itself is: of an address that leads there, Google says only that it redirects. */
function foundAt(seen: Pick<CanaryVerifyResult, 'url' | 'finalUrl' | 'checks'>): string {
  return (hasPassed(seen, 'finalUrl') && seen.finalUrl) || seen.url;
}

function hasPassed({ checks }: Pick<CanaryVerifyResult, 'checks'>, check: CanaryCheck): boolean {
  return checks.some(({ name, passed }) => name === check && passed);
}

/** One is enough for a page, however often it is looked at until then. */
function bookInspection(
  workspace: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  url: string,
  order: WorkOrderRow | null,
): ScheduledUrlInspectionRow {
  const workOrderId = order?.id ?? null;
  const pending = listScheduledUrlInspections(workspace, { siteUid, status: 'pending', limit: 500 });
  const same = pending.find(
    (row) => row.work_order_id === workOrderId && row.urls_json === JSON.stringify([url]),
  );
  return (
    same ??
    scheduleUrlInspection(workspace, { siteUid, workOrderId, urls: [url], delayHours: INSPECT_AFTER_HOURS })
  );
}

/** Until the owner has said that a change is live, a check of its page proves nothing of it. */
function keepResult(
  workspace: WorkspaceStore,
  site: SiteRow,
  order: WorkOrderRow,
  result: CanaryVerifyResult,
  expectations: Expectation[],
  booked: ScheduledUrlInspectionRow | null,
): void {
  const { id: workOrderId, release_id: releaseId } = order;
  const deployment = deploymentOf(order, listWorkOrderEvidence(workspace, site.site_uid));
  if (deployment && releaseId !== null) {
    const evidence: LiveEvidence = {
      url: result.url,
      passed: result.passed,
      failedChecks: result.checks.filter(({ passed }) => !passed).map(({ name }) => name),
      expectations,
    };
    addWorkOrderEvidence(workspace, {
      siteUid: site.site_uid,
      workOrderId,
      kind: 'live',
      releaseId,
      evidence,
      now: isoUtcNow(),
      commitSha: deployment.commit_sha,
    });
    if (result.passed && isTarget(site, order, result.url)) {
      measureAt(workspace, releaseId, order, foundAt(result));
    }
  }
  const pages = livePages(site, order, listWorkOrderEvidence(workspace, site.site_uid));
  const isLive = pages.length > 0 && pages.every(({ state }) => state === 'passed');
  updateWorkOrderVerification(workspace, workOrderId, {
    canaryResultJson: withResults(order.canary_result_json, site, [result], badness),
    // Until then, what Google said last still holds.
    ...(booked && {
      urlInspectionJson: {
        ...safeJsonObject(order.url_inspection_json),
        inspectionId: booked.id,
        dueAt: booked.due_at,
      },
    }),
    ...(order.status === 'merged' && isLive && { status: 'verified_live' }),
  });
}

/** Who came to an old page before comes now to the one that took its place, so a release is measured by both. */
function measureAt(workspace: WorkspaceStore, releaseId: number, order: WorkOrderRow, address: string): void {
  const release = getRelease(workspace, releaseId)!;
  const pages = releasePages(release);
  const { path } = parsePageUrl(address)!;
  // What the owner accepted from git keeps its pages, and so does what was judged.
  const isOpen = release.detection_source === 'pr_merge' && release.verdict === null;
  if (!isOpen || !releaseNamesPages(pages) || pages.includes(path)) return;
  addToRelease(workspace, release, { workOrderId: order.id, pages: [path], label: release.label });
}

/** A page that can't be read at all is worse than one that lacks something. */
function badness({ passed, httpStatus }: CanaryVerifyResult): number {
  if (passed) return 0;
  return httpStatus !== null && httpStatus < 400 ? 1 : 2;
}
