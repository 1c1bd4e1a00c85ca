/*
 * Joins each order of a site with its evidence, accepted submission, release and verdict card, and
 * lets stageOf say where it stands. The slow reads are awaited first. The site, its evidence and
 * the orders are read after them with no further wait, so the parts of an answer fit together.
 * What belongs to the whole site is gathered once and handed to each order.
 */
import { listOpenQuestions } from '#engine/storage/control/work-order-events.ts';
import {
  getAcceptedSubmission,
  type SubmissionResult,
} from '#engine/storage/control/work-order-submissions.ts';
import { all, get } from '#engine/storage/query.ts';
import { getRelease } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import {
  listWorkOrderEvidence,
  type WorkOrderEvidenceRow,
} from '#engine/storage/workspace/work-order-evidence.ts';
import { openWorkOrders, type WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import type {
  TrailOrder,
  VerificationTrail,
  VerificationTrailInput,
} from '#shared/releases/verification-trail.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import { factsForClaims } from '../facts-for-claims.ts';
import { targetsOf } from '../targets.ts';
import { deploymentOf, isMerged, livePages } from './live-pages.ts';
import { stageOf } from './stage-of.ts';

/**
 * Holds only if the caller names no limit.
 */
const MOST_ORDERS = 50;

/**
 * Evidence is that of the whole site, so whoever reads it must pick out the rows of one order or
 * release.
 */
interface Records {
  site: SiteRow;
  today: string;
  evidence: WorkOrderEvidenceRow[];
  outdatedIn: (order: WorkOrderRow) => string | null;
  cards: ReadonlyMap<number, ReleaseVerdictCard>;
}

/** Follows a site's orders from the comparison that each came from to the verdict on its release. */
export async function verificationTrail(
  service: ServiceContext,
  input: VerificationTrailInput,
): Promise<VerificationTrail> {
  const { stores, storeWork } = service;
  const { siteUid } = input;
  // Called for its check alone, before the costly reading starts. The row is fetched again below,
  // since the site may change during the waits.
  requireSite(stores.workspace, { siteUid });
  // Reading a release back goes through months of search figures.
  const ids = ordersOf(stores.workspace, input).rows.flatMap(({ release_id }) => release_id ?? []);
  // Orders without a release add no id. An order that gets its release during this wait may find
  // no card, and its verdict is then null.
  const cards = await storeWork.read('releaseCards', { siteUid, ids });
  // Read only here, since the places that it knows take some memory.
  const { outdatedPrice } = await import('../outdated-price.ts');
  const site = requireSite(stores.workspace, { siteUid });
  const facts = factsForClaims(stores.workspace, siteUid, OWNER_CALLER);
  const records: Records = {
    site,
    today: dayOfSite(site, new Date()),
    evidence: listWorkOrderEvidence(stores.workspace, siteUid),
    outdatedIn: (order) => outdatedPrice(order, facts),
    cards: new Map(cards.map((card) => [card.releaseId, card])),
  };
  // A second reading on purpose: the first served only to find the releases, and orders may have
  // changed since.
  const { rows, total } = ordersOf(stores.workspace, input);
  return { siteUid, total, orders: rows.map((order) => trailOf(service, order, records)) };
}

/** The newest first. */
function ordersOf(
  workspace: WorkspaceStore,
  { siteUid, workOrderId, openOnly, limit = MOST_ORDERS }: VerificationTrailInput,
): { rows: WorkOrderRow[]; total: number } {
  // A named order wins over openOnly, so a closed order can still be looked up by its id.
  if (workOrderId === undefined && openOnly) return openWorkOrders(workspace, siteUid, limit);
  const { db } = workspace;
  // Null switches the filter by id off in both queries below.
  const named = { siteUid, workOrderId: workOrderId ?? null };
  // The count knows no limit: of 70 orders with the default limit, 50 rows come back with a total
  // of 70.
  const counted = get<{ total: number }>(
    db,
    `SELECT count(*) AS total FROM work_orders
     WHERE site_uid = :siteUid AND (:workOrderId IS NULL OR id = :workOrderId)`,
    named,
  );
  // The id decides between orders created at the same time, which keeps the cut at the limit
  // stable.
  const rows = all<WorkOrderRow>(
    db,
    `SELECT * FROM work_orders WHERE site_uid = :siteUid AND (:workOrderId IS NULL OR id = :workOrderId)
     ORDER BY created_at DESC, id DESC LIMIT :limit`,
    { ...named, limit },
  );
  // A count without grouping gives one row even when nothing matches, so it is there to be read.
  return { rows, total: counted!.total };
}

function trailOf({ stores }: Stored, order: WorkOrderRow, records: Records): TrailOrder {
  const { site, today, evidence, outdatedIn, cards } = records;
  // Takes the first investigation in the list, whereas deploymentOf takes the last deployment.
  const investigation = evidence.find(
    ({ kind, work_order_id }) => kind === 'investigation' && work_order_id === order.id,
  );
  const submitted = getAcceptedSubmission(stores.control, order.id);
  // The text 'null' parses to null, so an order without an accepted submission, or one without a
  // stored result, takes the fallbacks below.
  const result: SubmissionResult | null = JSON.parse(submitted?.result_json ?? 'null');
  const release = order.release_id === null ? null : getRelease(stores.workspace, order.release_id);
  // Found by the release rather than the order, so one confirmation holds for all orders of that
  // release.
  const deployment = deploymentOf(order, evidence);
  // The same live pages and verdict go to stageOf and into the answer, so the stage can't
  // contradict the details shown beside it.
  const facts = {
    status: order.status,
    live: livePages(site, order, evidence),
    verdict: (release && cards.get(release.id)) ?? null,
    isDeployed: deployment !== null,
    isAsked: listOpenQuestions(stores.control, order.id).length > 0,
    outdated: outdatedIn(order),
  };
  // Only a build that passed counts as built for stageOf; 'not_checked' and 'failed' do not.
  // Confirming is offered while the status is 'merged' and no deployment is known, so not for
  // 'verified_live'.
  return {
    id: order.id,
    title: order.title,
    status: order.status,
    createdAt: order.created_at,
    targets: targetsOf(order),
    source: investigation ? JSON.parse(investigation.evidence_json) : null,
    submission: submitted
      ? {
          commitSha: submitted.head_commit ?? '',
          submittedAt: submitted.created_at,
          build: result?.build.outcome ?? 'not_checked',
          claimsPassed: result?.claimAudit.passed ?? null,
        }
      : null,
    mergeCommit: isMerged(order) ? order.commit_sha : null,
    release: release
      ? {
          id: release.id,
          label: release.label,
          date: release.release_date,
          freezeUntil: release.post_crawl_read_date,
          frozen: freezeHolds(release, today),
        }
      : null,
    deployment: deployment
      ? {
          date: JSON.parse(deployment.evidence_json).date,
          confirmedAt: deployment.recorded_at,
          commitSha: deployment.commit_sha,
        }
      : null,
    live: facts.live,
    verdict: facts.verdict,
    ...stageOf({ ...facts, isBuilt: result?.build.outcome === 'passed' }),
    canConfirm: order.status === 'merged' && deployment === null,
  };
}
