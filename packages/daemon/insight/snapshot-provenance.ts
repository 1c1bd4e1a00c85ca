import { getLatestFinishedRun } from '#engine/storage/workspace/collection-runs.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { LensRunProvenance } from '#shared/daemon-registry/outputs/site-lenses.ts';

/** The run that last collected a site's free figures. */
export function snapshotProvenance(workspace: WorkspaceStore, siteUid: string): LensRunProvenance {
  const run = getLatestFinishedRun(workspace, siteUid, 'daily_free');
  return {
    runId: run?.id ?? null,
    runStartedAt: run?.started_at ?? null,
    // What a run keeps is how the site answered, and no figure was made from that.
    payloadBlobSha256: null,
  };
}
