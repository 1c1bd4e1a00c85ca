/*
 * Stores dated notes for the timeline, each for one site or, with a null `site_uid`, for every
 * site. Changes run in `writeTx` and stamp `updated_at`, and a saved note replaces all the
 * editable fields at once. Reading and saving by an unknown id give null.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, flag, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export interface TimelineAnnotationRow {
  id: number;
  /** Null for a note on every site. */
  site_uid: string | null;
  note_date: string;
  text: string;
  client_visible: 0 | 1;
  created_by: string;
  created_at: string;
  updated_at: string;
}

export interface TimelineNote {
  siteUid: string | null;
  date: string;
  text: string;
  clientVisible: boolean;
}

/**
 * For `siteUid`, undefined and null mean different things, so a caller must not turn one into the
 * other.
 */
export type TimelineNoteFilter = Optional<{
  /** A site's own notes and those on every site; null for the latter alone. Left out, all there are. */
  siteUid: string | null;
  from: string;
  to: string;
}>;

export function addTimelineAnnotation(
  { db }: WorkspaceStore,
  note: TimelineNote & { createdBy: string },
): TimelineAnnotationRow {
  // `clientVisible` follows the spread so that the stored flag replaces the boolean. Both
  // timestamps share one `:now`.
  return writeTx(
    db,
    () =>
      get<TimelineAnnotationRow>(
        db,
        `INSERT INTO timeline_annotations (site_uid, note_date, text, client_visible, created_by, created_at,
           updated_at)
         VALUES (:siteUid, :date, :text, :clientVisible, :createdBy, :now, :now)
         RETURNING *`,
        { ...note, clientVisible: flag(note.clientVisible), now: isoUtcNow() },
      )!,
  );
}

export function saveTimelineAnnotation(
  { db }: WorkspaceStore,
  id: number,
  { siteUid, date, text, clientVisible }: TimelineNote,
): TimelineAnnotationRow | null {
  // `created_by` and `created_at` are not in the SET list and survive every edit.
  return writeTx(db, () =>
    get(
      db,
      `UPDATE timeline_annotations
       SET site_uid = :siteUid, note_date = :date, text = :text, client_visible = :clientVisible, updated_at = :now
       WHERE id = :id RETURNING *`,
      { id, siteUid, date, text, clientVisible: flag(clientVisible), now: isoUtcNow() },
    ),
  );
}

export function getTimelineAnnotation({ db }: WorkspaceStore, id: number): TimelineAnnotationRow | null {
  return get(db, 'SELECT * FROM timeline_annotations WHERE id = :id', { id });
}

/** Notes by their day, the newest first. */
export function listTimelineAnnotations(
  { db }: WorkspaceStore,
  { siteUid, from, to }: TimelineNoteFilter = {},
): TimelineAnnotationRow[] {
  // With null, `site_uid = NULL` is never true, so just the notes on every site remain. Both
  // bounds are inclusive and compared as text; an empty one is no bound. The id orders notes of
  // the same day.
  return all(
    db,
    `SELECT * FROM timeline_annotations
     WHERE (:anySite OR site_uid IS NULL OR site_uid = :siteUid)
       AND (:from IS NULL OR note_date >= :from) AND (:to IS NULL OR note_date <= :to)
     ORDER BY note_date DESC, id DESC`,
    { anySite: flag(siteUid === undefined), siteUid: siteUid ?? null, from: from || null, to: to || null },
  );
}

export function deleteTimelineAnnotation({ db }: WorkspaceStore, id: number): boolean {
  // The row itself is tested, not its `site_uid`, so deleting a note on every site also answers
  // true.
  return writeTx(
    db,
    () => get(db, 'DELETE FROM timeline_annotations WHERE id = :id RETURNING site_uid', { id }) !== null,
  );
}
