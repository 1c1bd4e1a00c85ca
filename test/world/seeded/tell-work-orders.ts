import { takeLease } from '#daemon/work-orders/lease.ts';
import { saveWorkOrderEvent } from '#engine/storage/control/work-order-events.ts';
import { run } from '#engine/storage/query.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import { submitWorkOrder, updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import {
  createWorkOrder,
  type NewWorkOrder,
  type WorkOrderRow,
  type WorkOrderStatus,
} from '#engine/storage/workspace/work-orders.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { addressOf } from './business.ts';
import { business } from './businesses.ts';
import { fingerprint } from './sites-online.ts';
import type { Story } from './story.ts';
import type { Agents } from './tell-agents.ts';

type Told = [
  site: string,
  status: WorkOrderStatus,
  kind: NewWorkOrder['kind'],
  title: string,
  page: string,
  priority: number,
  daysAgo: number,
];

/** One in each status, and more where the owner has most of them. */
const ORDERS: Told[] = [
  ['tidewell-plumbing', 'verified_live', 'page_refresh', 'Rewrite the emergency page', '/emergency', 82, 44],
  ['tidewell-plumbing', 'merged', 'page_refresh', 'Name prices for hot water', '/hot-water', 74, 24],
  [
    'tidewell-plumbing',
    'held_freeze',
    'page_refresh',
    'Answer what a hot water system costs',
    '/hot-water',
    71,
    12,
  ],
  [
    'tidewell-plumbing',
    'ready',
    'local_service',
    'Link gas fitting from the home page',
    '/services/gas-fitting',
    48,
    6,
  ],
  ['tidewell-plumbing', 'draft', 'local_suburb', 'A page for jobs in Highton', '/areas/highton', 39, 2],
  ['rosterwren', 'verifying', 'technical_repair', 'Mend the template downloads', '/templates/cafe', 66, 5],
  ['rosterwren', 'claimed', 'app_landing', 'A page for on-call rosters', '/templates/on-call', 58, 4],
  [
    'ironmallee-conveyancing',
    'submitted',
    'page_refresh',
    'Show settlement fees for next year',
    '/fees',
    55,
    7,
  ],
  [
    'wattlebank-physiotherapy',
    'pr_open',
    'consolidation_redirect',
    'Fold the old booking page into Contact',
    '/contact',
    63,
    6,
  ],
  [
    'ridgegum-tree-care',
    'needs_input',
    'local_service',
    'A page for after-hours call-outs',
    '/tree-removal',
    52,
    5,
  ],
  ['corrinya-solar', 'abandoned', 'technical_repair', 'Compress the gallery pictures', '/solar', 31, 19],
  [
    'pennyfern-digital',
    'cancelled',
    'new_content',
    'A guide to asking for reviews',
    '/notes/how-long',
    22,
    40,
  ],
];

const PLAYBOOKS: Record<NewWorkOrder['kind'], string> = {
  page_refresh: 'page-refresh',
  local_suburb: 'local-suburb',
  local_service: 'local-service',
  consolidation_redirect: 'consolidation-redirect',
  technical_repair: 'technical-repair',
  app_landing: 'app-landing',
  new_content: 'editorial-commercial',
};
/** What comes after an agent has taken an order, in this order. */
const SUBMITTED: WorkOrderStatus[] = ['submitted', 'verifying', 'pr_open', 'merged', 'verified_live'];

export function tellWorkOrders(
  story: Story,
  releases: ReadonlyMap<string, ReleaseRow>,
  agents: Agents,
): void {
  for (const told of ORDERS) {
    const [slug, status, kind, title, page, priorityScore, daysAgo] = told;
    let order: WorkOrderRow;
    story.on(daysAgo, '10:00', () => {
      const pageUrl = addressOf(business(slug), page);
      order = createWorkOrder(story.workspace, {
        ...{ kind, title, priorityScore },
        siteUid: story.site(slug).site_uid,
        playbookSlug: PLAYBOOKS[kind],
        targetUrls: [pageUrl],
        redirectRules:
          kind === 'consolidation_redirect' ? [{ from: '/book-online', to: '/contact', status: 301 }] : [],
        briefMd: `${title}.\n\nKeep to the verified facts, and leave every other page as it is.`,
        acceptanceChecks: ['The page answers with HTTP 200', 'It has one first-level heading'],
        status: ['draft', 'held_freeze', 'cancelled'].includes(status) ? status : 'ready',
      });
    });
    if (['draft', 'ready', 'held_freeze', 'cancelled'].includes(status)) continue;
    story.on(daysAgo - 1, '21:30', () => lease(story, order, agents));
    if (SUBMITTED.includes(status)) story.on(daysAgo - 1, '22:15', () => submit(story, order, agents));
    story.on(daysAgo - 1, '22:40', () => {
      const label = { merged: 'Hot water prices', verified_live: 'Emergency page rewrite' }[
        status as 'merged'
      ];
      const release = label === undefined ? undefined : releases.get(label);
      const prUrl = ['pr_open', 'merged', 'verified_live'].includes(status)
        ? `https://github.com/pennyfern/${slug}/pull/${priorityScore}`
        : null;
      updateWorkOrderStatus(story.workspace, order.id, { status, prUrl, releaseId: release?.id });
      if (status === 'needs_input') ask(story, order, agents);
    });
  }
}

function lease(story: Story, { id, site_uid: siteUid }: WorkOrderRow, { actor, profileId }: Agents): void {
  const { control } = story.service.context.stores;
  const baseCommit = fingerprint(`base ${id}`).slice(0, 40);
  const holder = { agentId: profileId(), tokenId: profileId(), name: actor() };
  takeLease(story.service.context.stores, id, holder, { ref: 'main', commit: baseCommit }, 96);
  const now = isoUtcNow();
  saveWorkOrderEvent(control, { workOrderId: id, siteUid, kind: 'lease', actor: actor(), body: {}, now });
}

function submit(
  story: Story,
  { id, site_uid: siteUid, title }: WorkOrderRow,
  { actor, profileId }: Agents,
): void {
  const { control } = story.service.context.stores;
  const commitSha = fingerprint(`head ${id}`).slice(0, 40);
  const branchName = `work/${title.toLowerCase().replaceAll(' ', '-')}`;
  const claimAudit = { passed: true, verifiedCount: 2, unverifiedCount: 0, findings: [] };
  submitWorkOrder(story.workspace, id, { branchName, commitSha, claimAuditJson: claimAudit });
  const now = isoUtcNow();
  writeTx(control.db, () =>
    run(
      control.db,
      `INSERT INTO work_order_submissions (id, work_order_id, site_uid, token_id, actor, head_commit, branch_name,
         summary, changed_files_json, status, created_at, finished_at)
       VALUES (:submission, :id, :siteUid, :tokenId, :actor, :commitSha, :branchName, :summary, :files, 'finished',
         :now, :now)`,
      {
        ...{ id, siteUid, commitSha, branchName, now },
        submission: `wos_${id.slice(3)}`,
        tokenId: profileId(),
        actor: actor(),
        summary: `${title}: done as briefed.`,
        files: JSON.stringify(['src/pages/index.astro']),
      },
    ),
  );
  saveWorkOrderEvent(control, {
    workOrderId: id,
    siteUid,
    kind: 'submit',
    actor: actor(),
    body: { commitSha },
    now,
  });
}

function ask({ service }: Story, { id, site_uid: siteUid }: WorkOrderRow, { actor }: Agents): void {
  saveWorkOrderEvent(service.context.stores.control, {
    ...{ workOrderId: id, siteUid, actor: actor(), now: isoUtcNow() },
    kind: 'ask',
    body: { question: 'Which suburbs does the after-hours price apply to?' },
  });
}
