import type { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import * as words from '#shared/daemon-registry/primitives.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { WorkspaceManager } from '../generations/workspace-manager.ts';
import { all } from '../query.ts';

/**
 * The columns that take the words of a shared vocabulary and no others. A new word takes a step of the store's schema, which
 * makes the table anew with the longer list.
 */
const COLUMNS = {
  'jobs.state': words.jobStateSchema,
  'sites.client_group': words.clientGroupSchema,
  'sites.cadence_mode': words.cadenceModeSchema,
  'sites.publish_policy': words.publishPolicySchema,
  'collection_runs.status': words.runStatusSchema,
  'rank_observations.kind': words.rankCheckKindSchema,
  'site_releases.detection_source': words.releaseDetectionSourceSchema,
  'site_releases.verdict': words.releaseVerdictSchema,
  'verified_facts.source_kind': words.factSourceKindSchema,
  'local_proof_items.source': words.localProofSourceSchema,
  'lead_receipts.channel': words.leadChannelSchema,
  'lead_receipts.client_verdict': words.leadVerdictSchema,
  'work_orders.kind': words.workOrderKindSchema,
  'work_orders.status': words.workOrderStatusSchema,
  'visibility_observations.engine': words.visibilityEngineSchema,
  'visibility_observations.source': words.visibilitySourceSchema,
  'site_decisions.status': words.siteDecisionStatusSchema,
  'publish_targets.kind': words.publishTargetKindSchema,
  'gsc_query_classifications.primary_segment': words.gscPrimarySegmentSchema,
};

test('the databases take each word of a vocabulary that is kept in them', async () => {
  const { control, workspace, gsc } = await WorkspaceManager.open({ dataDir: temporaryFolder() });
  const taken = new Map([control.db, workspace.db, gsc.db].flatMap(wordLists));
  for (const [column, { options }] of Object.entries(COLUMNS)) {
    expect(taken.get(column)?.toSorted(), column).toEqual(options.toSorted());
  }
});

/** The columns that take certain words only, each with its words. */
function wordLists(db: DatabaseSync): [column: string, words: string[]][] {
  const tables = all<{ name: string; sql: string }>(
    db,
    "SELECT name, sql FROM sqlite_schema WHERE type = 'table' AND sql IS NOT NULL",
  );
  return tables.flatMap(({ name, sql }) =>
    [...sql.matchAll(/\b(\w+) IN \(((?:\s*'[^']*',?)+)\s*\)/g)].map(
      ([, column, list]): [string, string[]] => [
        `${name}.${column}`,
        [...list!.matchAll(/'([^']*)'/g)].map(([, word]) => word!),
      ],
    ),
  );
}
