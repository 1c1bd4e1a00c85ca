import {
  addTimelineAnnotation,
  getTimelineAnnotation,
  listTimelineAnnotations,
  saveTimelineAnnotation,
  type TimelineAnnotationRow,
  type TimelineNote,
  type TimelineNoteFilter,
} from '#engine/storage/workspace/timeline-annotations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { asItReads } from '#shared/unseen-characters.ts';
import type { Caller } from '../caller.ts';
import { ownerActNeeded } from '../server/refusals.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';

const MAX_LENGTH = 280;
const OWNER = 'owner';

/** Notes by their day, the newest first: of one site with those on every site, or all there are. */
export function timelineNotes(workspace: WorkspaceStore, filter?: TimelineNoteFilter): TimelineAnnotation[] {
  return listTimelineAnnotations(workspace, filter).map(noteOf);
}

/**
 * Adds a note, or changes what is given of the one with this id. A new note without a date is dated today. The
 * owner's notes bear the owner's name, also in client reports, so no agent changes what they say.
 */
export function saveTimelineNote(
  service: ServiceContext,
  { id, ...given }: DaemonInput<'annotations.save'>,
  caller: Caller,
): TimelineAnnotation {
  const { workspace } = service.stores;
  if (id === undefined) {
    const siteUid = given.siteUid ?? null;
    const note = checked(workspace, {
      siteUid,
      date: today(service, siteUid),
      text: '',
      clientVisible: false,
      ...given,
    });
    const createdBy = caller.role === 'owner' ? OWNER : caller.name;
    return noteOf(addTimelineAnnotation(workspace, { ...note, createdBy }));
  }
  const saved = getTimelineAnnotation(workspace, id);
  if (!saved) throw new AppError('not_found', 'There is no such note.', { id });
  if (caller.role !== 'owner' && saved.created_by === OWNER) {
    throw ownerActNeeded('annotations.save', 'change the note on the timeline');
  }
  const changed = saveTimelineAnnotation(workspace, id, checked(workspace, { ...noteOf(saved), ...given }))!;
  // A note that left a site, or every other one, is gone from timelines that the write itself doesn't name.
  if (changed.site_uid !== saved.site_uid) service.events.invalidate('timeline');
  return noteOf(changed);
}

function today({ stores }: Stored, siteUid: string | null): string {
  return dayOfSite(siteUid === null ? null : requireSite(stores.workspace, { siteUid }), new Date());
}

function checked(
  workspace: WorkspaceStore,
  { siteUid, date, clientVisible, ...note }: TimelineNote,
): TimelineNote {
  if (siteUid !== null) requireSite(workspace, { siteUid });
  const text = asItReads(note.text).trim();
  if (text === '') throw new AppError('invalid_input', 'A note needs some text.', { field: 'text' });
  if ([...text].length > MAX_LENGTH) {
    throw new AppError('invalid_input', `A note can have at most ${MAX_LENGTH} characters.`, {
      field: 'text',
    });
  }
  if (!isIsoDate(date)) {
    throw new AppError('invalid_input', 'The date of a note is a day such as 2026-12-08.', { field: 'date' });
  }
  return { siteUid, date, text, clientVisible };
}

function noteOf(row: TimelineAnnotationRow): TimelineAnnotation {
  return {
    id: row.id,
    siteUid: row.site_uid,
    date: row.note_date,
    text: row.text,
    clientVisible: row.client_visible === 1,
    createdBy: row.created_by,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}
