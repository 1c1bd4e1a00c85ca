import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { all, get, run } from '../query.ts';
import { joinWrites, writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** One figure of one day: a single row for each site, day, source, metric and dimension. */
export interface MetricObservationRow {
  id: number;
  site_uid: string;
  observed_date: string;
  source: string;
  metric_key: string;
  /** A part of the metric; empty for the whole. */
  dimension_key: string;
  value_num: number | null;
  /** For metrics named "…_blob_sha256", the evidence blob they refer to. */
  value_text: string | null;
  provenance_json: string;
  run_id: number | null;
}

export interface MetricObservationInput
  extends Optional<{
    dimensionKey: string;
    valueNum: number | null;
    valueText: string | null;
    provenance: object;
    /** Left out, a figure stored again stays with the run it has. */
    runId: number | null;
  }> {
  siteUid: string;
  observedDate: string;
  source: string;
  metricKey: string;
}

export type MetricSeriesFilter = Optional<{
  source: string;
  /** Empty for the whole figures, left out for every dimension. */
  dimensionKey: string;
  startDate: string;
  endDate: string;
}>;

const PASSING_KEPT = 7;

/** Stores figures, all or none, each over the one it had before. Answers how many. */
export function upsertMetricObservations(
  workspace: WorkspaceStore,
  observations: readonly MetricObservationInput[],
): number {
  if (observations.length === 0) return 0;
  return writeTx(workspace.db, () => {
    for (const observation of observations) {
      const { metricKey, valueNum = null } = observation;
      if (valueNum !== null && !Number.isFinite(valueNum)) {
        throw new AppError('invalid_input', `Non-finite value_num for metric ${metricKey}.`);
      }
      run(
        workspace.db,
        `INSERT INTO metric_observations (site_uid, observed_date, source, metric_key, dimension_key,
           value_num, value_text, provenance_json, run_id)
         VALUES (:siteUid, :observedDate, :source, :metricKey, :dimensionKey,
           :valueNum, :valueText, :provenance, :runId)
         ON CONFLICT (site_uid, observed_date, source, metric_key, dimension_key) DO UPDATE SET
           value_num = excluded.value_num, value_text = excluded.value_text,
           provenance_json = excluded.provenance_json, run_id = ifnull(excluded.run_id, run_id)`,
        {
          siteUid: observation.siteUid,
          observedDate: observation.observedDate,
          source: observation.source,
          metricKey,
          dimensionKey: observation.dimensionKey ?? '',
          valueNum,
          valueText: observation.valueText ?? null,
          provenance: JSON.stringify(observation.provenance ?? {}),
          runId: observation.runId ?? null,
        },
      );
    }
    return observations.length;
  });
}

export function upsertMetricObservation(
  workspace: WorkspaceStore,
  observation: MetricObservationInput,
): void {
  upsertMetricObservations(workspace, [observation]);
}

/**
 * Stores a figure of which only the latest is of use. Some before it stay, since one that was stored while the clock was
 * ahead is taken back.
 */
export function upsertPassingMetric(workspace: WorkspaceStore, observation: MetricObservationInput): void {
  const { siteUid, source, metricKey } = observation;
  joinWrites(workspace.db, () => {
    upsertMetricObservation(workspace, observation);
    run(
      workspace.db,
      `DELETE FROM metric_observations WHERE id IN (
         SELECT id FROM metric_observations
         WHERE site_uid = :siteUid AND metric_key = :metricKey AND source = :source
         ORDER BY observed_date DESC LIMIT -1 OFFSET ${PASSING_KEPT}
       )`,
      { siteUid, source, metricKey },
    );
  });
}

/** A metric of a site from day to day, oldest first. */
export function getMetricSeries(
  workspace: WorkspaceStore,
  siteUid: string,
  metricKey: string,
  { source, dimensionKey, startDate, endDate }: MetricSeriesFilter = {},
): MetricObservationRow[] {
  return all(
    workspace.db,
    `SELECT * FROM metric_observations
     WHERE site_uid = :siteUid AND metric_key = :metricKey
       AND (:source IS NULL OR source = :source)
       AND (:dimensionKey IS NULL OR dimension_key = :dimensionKey)
       AND (:startDate IS NULL OR observed_date >= :startDate)
       AND (:endDate IS NULL OR observed_date <= :endDate)
     ORDER BY observed_date`,
    {
      siteUid,
      metricKey,
      source: source || null,
      dimensionKey: dimensionKey ?? null,
      startDate: startDate || null,
      endDate: endDate || null,
    },
  );
}

/** The latest figure of each metric and dimension that a site has, by source and metric. */
export function getLatestMetrics(
  workspace: WorkspaceStore,
  siteUid: string,
  source: string | null = null,
): MetricObservationRow[] {
  return all(
    workspace.db,
    `SELECT * FROM metric_observations
     WHERE site_uid = :siteUid AND (source, metric_key, dimension_key, observed_date) IN (
       SELECT source, metric_key, dimension_key, max(observed_date) FROM metric_observations
       WHERE site_uid = :siteUid AND (:source IS NULL OR source = :source)
       GROUP BY source, metric_key, dimension_key
     )
     ORDER BY source, metric_key`,
    { siteUid, source },
  );
}

/** A metric's figure of one day, or its latest, with the evidence that the run which recorded it kept. */
export function getMetricObservation(
  workspace: WorkspaceStore,
  siteUid: string,
  metricKey: string,
  observedDate: string | null = null,
): (MetricObservationRow & { payload_blob_sha256: string | null }) | null {
  return get(
    workspace.db,
    `SELECT observation.*, run.payload_blob_sha256
     FROM metric_observations AS observation LEFT JOIN collection_runs AS run ON run.id = observation.run_id
     WHERE observation.site_uid = :siteUid AND metric_key = :metricKey
       AND (:observedDate IS NULL OR observed_date = :observedDate)
     ORDER BY observed_date DESC, dimension_key = '' DESC, observation.id DESC LIMIT 1`,
    { siteUid, metricKey, observedDate },
  );
}
