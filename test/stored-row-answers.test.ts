import { expect, test } from 'vitest';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertDirectoryProfile } from '#engine/storage/workspace/directory-profiles.ts';
import { upsertLeadReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { insertRankObservation, listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { upsertSiteDecision } from '#engine/storage/workspace/site-decisions.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { collectionRunSummarySchema } from '#shared/daemon-registry/outputs/collection-runs.ts';
import {
  localProofRowSchema,
  siteDecisionSchema,
  verifiedFactRowSchema,
} from '#shared/daemon-registry/outputs/facts.ts';
import { leadReceiptSchema } from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { directoryProfileSchema } from '#shared/daemon-registry/outputs/local-sources.ts';
import { siteReleaseRecordSchema } from '#shared/daemon-registry/outputs/releases.ts';
import { siteLocationSchema } from '#shared/daemon-registry/outputs/site-locations.ts';
import { siteRecordSchema } from '#shared/daemon-registry/outputs/sites.ts';
import {
  rankObservationRecordSchema,
  trackedTargetRecordSchema,
} from '#shared/daemon-registry/outputs/tracked-queries.ts';
import { workOrderDtoSchema } from '#shared/daemon-registry/outputs/work-orders.ts';
import { siteIn, workspaceStore } from './support/workspace-store.ts';

test('rows that are answered as they are stored fit their answers, column for column', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const check = { siteUid, kind: 'serp_google', queryText: 'baker' } as const;
  insertRankObservation(store, { ...check, observedDate: '2026-03-02' });
  const { external_id: _, ...receipt } = upsertLeadReceipt(store, { siteUid, channel: 'form' });
  const workOrder = {
    siteUid,
    kind: 'page_refresh',
    title: 'Menu',
    playbookSlug: 'refresh',
    briefMd: '',
  } as const;
  const proof = { siteUid, locality: 'Fitzroy', jobDate: '2026-03-02', summary: 'Oven' };
  const fact = { siteUid, factKey: 'abn', value: null, sourceKind: 'owner_confirmed' } as const;
  const directory = { siteUid, directoryName: 'Pages', profileUrl: 'https://pages.example/' };

  const rows = [
    [siteRecordSchema, getSite(store, siteUid)],
    [siteReleaseRecordSchema, createRelease(store, { siteUid, releaseDate: '2026-03-02', label: 'Menu' })],
    [trackedTargetRecordSchema, upsertTrackedTarget(store, { ...check, targetKey: 'baker' })],
    [rankObservationRecordSchema, listRankObservations(store, siteUid)[0]],
    [collectionRunSummarySchema, startCollectionRun(store, { siteUid, runKind: 'daily_free' })],
    [verifiedFactRowSchema, upsertVerifiedFact(store, fact)],
    [localProofRowSchema, upsertLocalProofItem(store, proof)],
    [
      siteDecisionSchema,
      upsertSiteDecision(store, { siteUid, category: 'seo', title: 'Keep', rationale: '' }),
    ],
    [siteLocationSchema, upsertSiteLocation(store, { siteUid, label: 'Shop' })],
    [directoryProfileSchema, upsertDirectoryProfile(store, directory)],
    [leadReceiptSchema, receipt],
    [workOrderDtoSchema, createWorkOrder(store, workOrder)],
  ] as const;
  for (const [schema, row] of rows) expect(schema.parse(row)).toEqual(row);
});
