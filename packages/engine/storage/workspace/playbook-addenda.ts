import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** The owner's addition to a playbook: one for each site, and one for every site where `site_uid` is null. */
export interface PlaybookAddendumRow {
  id: string;
  site_uid: string | null;
  playbook_slug: string;
  content_md: string;
  updated_at: string;
}

export type PlaybookAddendumInput = {
  playbookSlug: string;
  contentMd: string;
} & Optional<{ id: string; siteUid: string | null }>;

/** Stores an addendum in place of the one that its site, or every site, had for the playbook. */
export function upsertPlaybookAddendum(
  { db }: WorkspaceStore,
  addendum: PlaybookAddendumInput,
): PlaybookAddendumRow {
  const saved = {
    siteUid: addendum.siteUid ?? null,
    playbookSlug: addendum.playbookSlug,
    contentMd: addendum.contentMd,
    now: isoUtcNow(),
  };
  return writeTx(
    db,
    () =>
      get<PlaybookAddendumRow>(
        db,
        `UPDATE playbook_addenda SET content_md = :contentMd, updated_at = :now
         WHERE site_uid IS :siteUid AND playbook_slug = :playbookSlug RETURNING *`,
        saved,
      ) ??
      get<PlaybookAddendumRow>(
        db,
        `INSERT INTO playbook_addenda (id, site_uid, playbook_slug, content_md, updated_at)
         VALUES (:id, :siteUid, :playbookSlug, :contentMd, :now) RETURNING *`,
        { ...saved, id: addendum.id ?? `pba_${uuidv7()}` },
      )!,
  );
}

/** The addenda that count for a site, those for every site among them; without a site, all there are. */
export function listPlaybookAddenda(
  { db }: WorkspaceStore,
  siteUid: string | null = null,
): PlaybookAddendumRow[] {
  return all(
    db,
    `SELECT * FROM playbook_addenda WHERE :siteUid IS NULL OR site_uid IS NULL OR site_uid = :siteUid
     ORDER BY playbook_slug`,
    { siteUid },
  );
}
