import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { getMetricObservation } from '#engine/storage/workspace/metric-observations.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { MetricProvenance } from '#shared/daemon-registry/outputs/evidence.ts';

/** Where a stored figure came from; the latest one when no day is given. Null when the site has no such figure. */
export function metricProvenance(
  workspace: WorkspaceStore,
  { siteUid, metricKey, observedDate }: DaemonInput<'provenance.inspect'>,
): MetricProvenance | null {
  const found =
    getSite(workspace, siteUid) && getMetricObservation(workspace, siteUid, metricKey, observedDate);
  return (
    found && {
      siteUid,
      metricKey,
      observedDate: found.observed_date,
      source: found.source,
      valueNum: found.value_num,
      valueText: found.value_text,
      provenance: safeJsonObject(found.provenance_json),
      runId: found.run_id,
      payloadBlobSha256: found.payload_blob_sha256,
    }
  );
}
