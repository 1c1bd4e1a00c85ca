/*
 * Stores the jobs that a site can show as done in a place, and lists or deletes them. An item is
 * written together with the note of who vouched for it, which proof-recorders.ts keeps under the
 * site and the item's id. Storing and deleting therefore both do their two writes inside one
 * joinWrites call, and both take the site from the row in the database.
 */
import type { z } from 'zod';
import type { LocalProofRow } from '#shared/daemon-registry/outputs/facts.ts';
import type { localProofSourceSchema } from '#shared/daemon-registry/primitives.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get } from '../query.ts';
import { joinWrites } from '../write-tx.ts';
import { deleteProofRecorder, saveProofRecorder } from './proof-recorders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type LocalProofSource = z.infer<typeof localProofSourceSchema>;

export type LocalProofItemRow = LocalProofRow;

/**
 * Fields left out get a default when stored: a new id, '' for postcode and service slug, 'manual'
 * for the source, null for the asset path and the excerpt. On an existing item these defaults
 * overwrite what was there.
 */
export interface LocalProofItemInput
  extends Optional<{
    id: string;
    postcode: string | null;
    serviceSlug: string | null;
    source: LocalProofSource;
    assetPath: string | null;
    reviewExcerpt: string | null;
    /** Who says that the job was done: the owner or an agent. */
    recordedBy: string;
  }> {
  siteUid: string;
  locality: string;
  jobDate: string;
  summary: string;
}

/** Stores a job done in a place. An item already there stays with its site and takes everything else anew. */
export function upsertLocalProofItem(
  workspace: WorkspaceStore,
  item: LocalProofItemInput,
): LocalProofItemRow {
  const id = item.id ?? `proof_${uuidv7()}`;
  const createdAt = isoUtcNow();
  // On a conflict the update leaves out site_uid and created_at, so RETURNING gives the row with
  // its original site and time, not the ones passed in.
  return joinWrites(workspace.db, () => {
    const stored = get<LocalProofItemRow>(
      workspace.db,
      `INSERT INTO local_proof_items (id, site_uid, locality, postcode, service_slug, job_date, source, summary,
           asset_path, review_excerpt, created_at)
         VALUES (:id, :siteUid, :locality, :postcode, :serviceSlug, :jobDate, :source, :summary,
           :assetPath, :reviewExcerpt, :createdAt)
         ON CONFLICT (id) DO UPDATE SET
           locality = excluded.locality,
           postcode = excluded.postcode,
           service_slug = excluded.service_slug,
           job_date = excluded.job_date,
           source = excluded.source,
           summary = excluded.summary,
           asset_path = excluded.asset_path,
           review_excerpt = excluded.review_excerpt
         RETURNING *`,
      {
        id,
        siteUid: item.siteUid,
        locality: item.locality,
        postcode: item.postcode ?? '',
        serviceSlug: item.serviceSlug ?? '',
        jobDate: item.jobDate,
        source: item.source ?? 'manual',
        summary: item.summary,
        assetPath: item.assetPath ?? null,
        reviewExcerpt: item.reviewExcerpt ?? null,
        createdAt,
      },
    )!;
    // The site comes from the stored row, because item.siteUid may differ from it when the item
    // already existed. Without recordedBy, an earlier recorder is left as it was.
    if (item.recordedBy !== undefined) saveProofRecorder(workspace, stored.site_uid, id, item.recordedBy);
    return stored;
  });
}

/** A site's jobs, newest first: all of them, or those of one locality in any letter case. */
export function listLocalProofItems(
  workspace: WorkspaceStore,
  siteUid: string,
  locality: string | null = null,
): LocalProofItemRow[] {
  // A null locality switches the filter off. NOCASE folds ASCII letters only, so accented letters
  // must match exactly.
  return all(
    workspace.db,
    `SELECT * FROM local_proof_items
     WHERE site_uid = :siteUid AND (:locality IS NULL OR locality = :locality COLLATE NOCASE)
     ORDER BY job_date DESC`,
    { siteUid, locality },
  );
}

export function deleteLocalProofItem(workspace: WorkspaceStore, id: string): boolean {
  // RETURNING hands back the site of the deleted row, which is needed to remove its recorder and
  // could not be read afterwards. No row means an unknown id: nothing else is deleted and the
  // answer is false.
  return joinWrites(workspace.db, () => {
    const deleted = get<{ site_uid: string }>(
      workspace.db,
      'DELETE FROM local_proof_items WHERE id = :id RETURNING site_uid',
      { id },
    );
    if (deleted) deleteProofRecorder(workspace, deleted.site_uid, id);
    return deleted !== null;
  });
}
