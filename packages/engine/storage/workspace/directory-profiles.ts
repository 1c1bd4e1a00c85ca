/*
 * Keeps one listing for each site and directory name in `directory_profiles`. Writes go through
 * `writeTx`, and a repeated check lands on the existing row through the table's conflict key, so
 * callers needn't look for it first. Reading goes by site, deleting by the listing's own id.
 */
import type { DirectoryProfile } from '#shared/daemon-registry/outputs/local-sources.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type DirectoryProfileRow = DirectoryProfile;

/**
 * Site and directory name together decide which row is written. An optional field left out is
 * stored as null, even over an earlier value, except that `id` and `verifiedAt` get defaults.
 */
export type DirectoryProfileInput = {
  siteUid: string;
  directoryName: string;
  profileUrl: string;
} & Optional<{
  /**
   * Used only when the listing is new; on a conflict the stored id wins, so take the id from the
   * returned row.
   */
  id: string;
  httpStatus: number | null;
  napMatch: boolean | null;
  rating: number | null;
  reviewCount: number | null;
  verifiedAt: string;
  notes: string | null;
}>;

/** Stores a check of one directory. A listing already there keeps its id and takes everything else anew. */
export function upsertDirectoryProfile(
  { db }: WorkspaceStore,
  profile: DirectoryProfileInput,
): DirectoryProfileRow {
  // Insert and update both return the row through `RETURNING *`, which is why the result is taken
  // as present.
  return writeTx(
    db,
    () =>
      get<DirectoryProfileRow>(
        db,
        `INSERT INTO directory_profiles (id, site_uid, directory_name, profile_url, http_status, nap_match,
           rating, review_count, verified_at, notes)
         VALUES (:id, :siteUid, :directoryName, :profileUrl, :httpStatus, :napMatch,
           :rating, :reviewCount, :verifiedAt, :notes)
         ON CONFLICT (site_uid, directory_name) DO UPDATE SET
           profile_url = excluded.profile_url,
           http_status = excluded.http_status,
           nap_match = excluded.nap_match,
           rating = excluded.rating,
           review_count = excluded.review_count,
           verified_at = excluded.verified_at,
           notes = excluded.notes
         RETURNING *`,
        {
          id: profile.id ?? `dir_${uuidv7()}`,
          siteUid: profile.siteUid,
          directoryName: profile.directoryName,
          profileUrl: profile.profileUrl,
          httpStatus: profile.httpStatus ?? null,
          napMatch: flag(profile.napMatch),
          rating: profile.rating ?? null,
          reviewCount: profile.reviewCount ?? null,
          verifiedAt: profile.verifiedAt ?? isoUtcNow(),
          notes: profile.notes ?? null,
        },
      )!,
  );
}

/**
 * Sorted by directory name, which is unique within a site, so the order is stable.
 */
export function listDirectoryProfiles({ db }: WorkspaceStore, siteUid: string): DirectoryProfileRow[] {
  return all(db, 'SELECT * FROM directory_profiles WHERE site_uid = :siteUid ORDER BY directory_name', {
    siteUid,
  });
}

export { listDirectoryProfiles as getDirectoryProfiles };

/** The service deletes none: `upsertDirectoryProfile` stores each check over the one before. */
export function deleteDirectoryProfile({ db }: WorkspaceStore, id: string): boolean {
  // True when a row was deleted, false when no listing has the id.
  return writeTx(db, () => run(db, 'DELETE FROM directory_profiles WHERE id = :id', { id })) > 0;
}
