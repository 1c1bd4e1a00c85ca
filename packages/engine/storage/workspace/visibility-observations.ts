/*
 * Stores the answers that AI engines gave to prompts about a site, and reads them back by site,
 * engine or batch. An insert fills in what the caller leaves out, and keeps null apart from false
 * in the verdict columns. Later `listReadAnswers` picks the judged answers whose text was kept,
 * and `saveMentions` writes a new verdict over the old one. The verdict may be null again, which
 * takes the row out of `listReadAnswers`.
 */
import type { z } from 'zod';
import type { visibilityEngineSchema } from '#shared/daemon-registry/primitives.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type VisibilityEngine = z.infer<typeof visibilityEngineSchema>;
export type VisibilitySource = 'dfs_serp' | 'dfs_llm_scraper' | 'manual';

/** One answer of an AI engine. Answers vary, so a batch asks the same prompt several times and keeps them all. */
export interface VisibilityObservationRow {
  id: string;
  site_uid: string;
  batch_id: string;
  sample_index: number;
  engine: VisibilityEngine;
  source: VisibilitySource;
  prompt: string;
  location_code: number | null;
  /** Null, like `cited`, when nobody has judged the answer. */
  mentioned: 0 | 1 | null;
  cited: 0 | 1 | null;
  /**
   * This and the next two columns hold JSON arrays as text. An insert without them writes `[]`,
   * not null.
   */
  matched_entities_json: string;
  citations_json: string;
  competitors_json: string;
  answer_blob_sha256: string | null;
  /**
   * Rows that share this, the engine and the prompt count as one bought answer in `IS_CACHED`: the
   * earliest gives 0 and the later ones 1. A row with null here gives 0.
   */
  task_id: string | null;
  /**
   * The listings sort by this and then by `id`, so samples taken at the same moment still come in
   * a fixed order.
   */
  observed_at: string;
}

/** A column for a query over all answers of a site: whether the same bought answer was kept before. */
export const IS_CACHED = `task_id IS NOT NULL
  AND row_number() OVER (PARTITION BY task_id, engine, prompt ORDER BY observed_at, id) > 1 AS is_cached`;

export type NewVisibilityObservation = {
  siteUid: string;
  batchId: string;
  engine: VisibilityEngine;
  source: VisibilitySource;
  prompt: string;
} & Optional<{
  id: string;
  sampleIndex: number;
  locationCode: number | null;
  /**
   * False means judged and not named, null or left out means not judged. The same holds for
   * `cited`.
   */
  mentioned: boolean | null;
  cited: boolean | null;
  matchedEntities: readonly unknown[];
  citations: readonly unknown[];
  competitors: readonly unknown[];
  answerBlobSha256: string | null;
  taskId: string | null;
  observedAt: string;
}>;

export function insertVisibilityObservation(
  { db }: WorkspaceStore,
  sample: NewVisibilityObservation,
): VisibilityObservationRow {
  return writeTx(
    db,
    () =>
      get<VisibilityObservationRow>(
        db,
        `INSERT INTO visibility_observations (id, site_uid, batch_id, sample_index, engine, source, prompt,
           location_code, mentioned, cited, matched_entities_json, citations_json, competitors_json,
           answer_blob_sha256, task_id, observed_at)
         VALUES (:id, :siteUid, :batchId, :sampleIndex, :engine, :source, :prompt,
           :locationCode, :mentioned, :cited, :matchedEntities, :citations, :competitors,
           :answerBlobSha256, :taskId, :observedAt)
         RETURNING *`,
        {
          id: sample.id ?? `vis_${uuidv7()}`,
          siteUid: sample.siteUid,
          batchId: sample.batchId,
          sampleIndex: sample.sampleIndex ?? 1,
          engine: sample.engine,
          source: sample.source,
          prompt: sample.prompt,
          locationCode: sample.locationCode ?? null,
          mentioned: flag(sample.mentioned),
          cited: flag(sample.cited),
          matchedEntities: JSON.stringify(sample.matchedEntities ?? []),
          citations: JSON.stringify(sample.citations ?? []),
          competitors: JSON.stringify(sample.competitors ?? []),
          answerBlobSha256: sample.answerBlobSha256 ?? null,
          taskId: sample.taskId ?? null,
          observedAt: sample.observedAt ?? isoUtcNow(),
        },
      )!,
  );
}

/** The answers of a site that were judged, and whose text was kept. */
export function listReadAnswers({ db }: WorkspaceStore, siteUid: string): VisibilityObservationRow[] {
  // There is no `ORDER BY`, so callers must not rely on the order of the rows.
  return all(
    db,
    `SELECT * FROM visibility_observations
     WHERE site_uid = :siteUid AND mentioned IS NOT NULL AND answer_blob_sha256 IS NOT NULL`,
    { siteUid },
  );
}

/** Replaces whom an answer was found to name. Where that is the same, nothing changes, and no screen reads again. */
export function saveMentions(
  { db }: WorkspaceStore,
  id: string,
  found: { mentioned: boolean | null; matchedEntities: readonly string[]; competitors: readonly string[] },
): void {
  // `IS NOT` compares nulls as values. With `<>`, a row whose `mentioned` is null would compare as
  // null against a new 1 with equal lists, and the update would skip it. The lists are compared as
  // JSON text, so the same names in another order count as a change. `cited` and `citations_json`
  // are left alone.
  writeTx(db, () =>
    run(
      db,
      `UPDATE visibility_observations SET mentioned = :mentioned,
         matched_entities_json = :matchedEntities, competitors_json = :competitors
       WHERE id = :id AND (mentioned, matched_entities_json, competitors_json)
         IS NOT (:mentioned, :matchedEntities, :competitors)`,
      {
        id,
        mentioned: flag(found.mentioned),
        matchedEntities: JSON.stringify(found.matchedEntities),
        competitors: JSON.stringify(found.competitors),
      },
    ),
  );
}

/** A site's samples, newest first: of every engine, or of one. */
export function listVisibilityObservations(
  { db }: WorkspaceStore,
  siteUid: string,
  { engine = null, limit = 200 }: Optional<{ engine: VisibilityEngine | null; limit: number }> = {},
): VisibilityObservationRow[] {
  // A null engine switches its filter off. The limit is held between 1 and 2000, so 0 gives one
  // row and 5000 gives 2000.
  return all(
    db,
    `SELECT * FROM visibility_observations
     WHERE site_uid = :siteUid AND (:engine IS NULL OR engine = :engine)
     ORDER BY observed_at DESC, id DESC LIMIT max(1, min(:limit, 2000))`,
    { siteUid, engine, limit },
  );
}

/** Every sample of some batches, in the same order. */
export function listBatchAnswers(
  { db }: WorkspaceStore,
  siteUid: string,
  {
    batchIds,
    engine = null,
  }: { batchIds: readonly string[] } & Optional<{ engine: VisibilityEngine | null }>,
): VisibilityObservationRow[] {
  // The ids travel as one JSON array that `json_each` unpacks, so the statement stays the same for
  // however many batches. An empty list matches no rows. No limit applies here, and a batch id of
  // another site finds nothing, since the site must match too.
  return all(
    db,
    `SELECT * FROM visibility_observations
     WHERE site_uid = :siteUid AND (:engine IS NULL OR engine = :engine)
       AND batch_id IN (SELECT value FROM json_each(:batchIds))
     ORDER BY observed_at DESC, id DESC`,
    { siteUid, engine, batchIds: JSON.stringify([...new Set(batchIds)]) },
  );
}
