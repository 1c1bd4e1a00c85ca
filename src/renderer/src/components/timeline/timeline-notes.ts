/*
 * Arranges a timeline's annotations and holidays in two ways: notes gathered under their day, and
 * one flat list of both kinds cut to a window. Both compare dates as text, which follows time only
 * while every date has the same year-first, zero-padded form.
 */
import type { TimelineHoliday } from '#shared/daemon-registry/holidays.ts';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';

export interface NoteGroup {
  date: string;
  notes: TimelineAnnotation[];
}

export interface NoteOrHolidayRow {
  date: string;
  kind: 'Note' | 'Public holiday';
  text: string;
  /** Which sites it is about, and whose it is */
  detail: string;
}

export function groupNotesByDate(notes: readonly TimelineAnnotation[]): NoteGroup[] {
  // Grouping makes each date unique, so the comparison needs no case for equals. Notes of one day
  // keep the order they came in.
  return [...Map.groupBy(notes, ({ date }) => date)]
    .map(([date, ofDay]) => ({ date, notes: ofDay }))
    .sort((a, b) => (a.date < b.date ? -1 : 1));
}

/** In the order of days, notes before holidays. A missing end leaves that side of the window open. */
export function notesAndHolidayRows(
  notes: readonly TimelineAnnotation[],
  holidays: readonly TimelineHoliday[],
  first: string | null,
  last: string | null,
): NoteOrHolidayRow[] {
  // "Note" sorts before "Public holiday" by its letters, so renaming a kind can change the order
  // within a day.
  const key = ({ date, kind }: NoteOrHolidayRow) => `${date} ${kind}`;
  return [...notes.map(noteRow), ...holidays.map(holidayRow)]
    .filter(({ date }) => (first === null || date >= first) && (last === null || date <= last))
    .sort((a, b) => (key(a) < key(b) ? -1 : key(a) > key(b) ? 1 : 0));
}

function noteRow({ date, text, siteUid, clientVisible }: TimelineAnnotation): NoteOrHolidayRow {
  const scope = siteUid === null ? 'Every site' : 'This site';
  return { date, kind: 'Note', text, detail: `${scope}${clientVisible ? ', in the client report' : ''}` };
}

function holidayRow({ date, name, scope, origin }: TimelineHoliday): NoteOrHolidayRow {
  const where = scope === 'national' ? 'National' : 'This state or territory';
  return {
    date,
    kind: 'Public holiday',
    text: name,
    detail: `${where}${origin === 'owner' ? ', added by you' : ''}`,
  };
}
