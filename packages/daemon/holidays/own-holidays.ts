/*
 * Adds and removes the holiday dates an owner enters for one region and year. Adding checks the
 * year, then the CSV, then the note, and throws at the first thing wrong, so nothing is stored
 * unless all of it passes. A dry run takes the same path and only skips the saving.
 */
import { deleteOwnerHolidays, saveOwnerHolidays } from '#engine/storage/workspace/owner-holidays.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import { parseCsv } from '#shared/csv.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { AddHolidaysResult, OwnHolidayDate } from '#shared/daemon-registry/holidays.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { HOLIDAY_REGION_LABELS, type HolidayRegion } from '#shared/holiday-regions.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../service-context.ts';
import { HolidayCalendar, isBundled } from './holiday-calendar.ts';

const MAX_NAME_LENGTH = 80;
const MAX_NOTE_LENGTH = 300;

/** Saves the owner's dates for a state's or territory's year in place of earlier ones, or says what that would save. */
export function addOwnHolidays(
  { stores }: Stored,
  { region, year, csv, sourceNote, dryRun = false }: DaemonInput<'holidays.add'>,
): AddHolidaysResult {
  const { workspace } = stores;
  assertMissing(region, year);
  const holidays = datesIn(csv, year);
  // A note that is empty or only spaces is stored as null.
  const note = sourceNote?.trim() || null;
  if (note !== null && [...note].length > MAX_NOTE_LENGTH) {
    throw refused(`Where the dates came from can have at most ${MAX_NOTE_LENGTH} characters.`, 'sourceNote');
  }
  // Has to be read before saving: the calendar loads the owner's rows when it is built, and
  // afterwards it would find the new dates instead of those they replace.
  const { ownYears } = new HolidayCalendar(workspace);
  const earlier = ownYears.find((own) => own.region === region && own.year === year);
  // Null marks a dry run from here on: it skips the saving and makes saved false. The input has
  // passed every check by now, so a dry run refuses what a real one would.
  const addedAt = dryRun ? null : isoUtcNow();
  if (addedAt !== null) {
    saveOwnerHolidays(workspace, { region, year, holidays, addedAt, sourceNote: note });
  }
  return {
    region,
    year,
    dryRun,
    saved: addedAt !== null,
    holidays,
    sourceNote: note,
    replaces: earlier ? { count: earlier.rows.length, addedAt: earlier.rows[0].added_at } : null,
    addedAt,
  };
}

/** Answers how many dates there were. */
export function deleteOwnHolidays(
  { stores }: Stored,
  { region, year }: DaemonInput<'holidays.remove'>,
): number {
  return deleteOwnerHolidays(stores.workspace, region, year);
}

function assertMissing(region: HolidayRegion, year: number): void {
  // Both ends are allowed. The range also keeps the year at four digits, which the date prefix in
  // datesIn relies on.
  if (year < 2000 || year > 2100) throw refused('The year must be from 2000 to 2100.', 'year');
  if (!isBundled(year)) return;
  throw new AppError(
    'conflict',
    `The holidays of ${HOLIDAY_REGION_LABELS[region]} for ${year} are known already, so dates of your own would not show.`,
    { reason: 'year_bundled', region, year },
    'Add dates only for a year that has none.',
  );
}

/** One "date,name" line for each holiday; a line of headings may come first. */
function datesIn(csv: string, year: number): OwnHolidayDate[] {
  const [first, ...others] = parseCsv(csv);
  // A first cell of "date" in any case marks a heading. A heading alone leaves no lines and is
  // refused like an empty text.
  const lines = first?.[0]?.toLowerCase() === 'date' ? others : first ? [first, ...others] : [];
  if (lines.length === 0)
    throw refused(
      `There are no dates. Give one line for each, such as "${year}-01-26,Australia Day".`,
      'csv',
    );
  const names = new Map<string, string>();
  for (const [date = '', ...rest] of lines) {
    // A name with commas is split into several cells, which are put together again here.
    const name = rest.join(', ').trim();
    if (!isIsoDate(date)) throw refused(`"${date.slice(0, 40)}" is no day such as ${year}-01-26.`, 'csv');
    if (!date.startsWith(`${year}-`)) throw refused(`${date} is not in ${year}.`, 'csv');
    if (names.has(date)) throw refused(`${date} is there twice.`, 'csv');
    if (name === '') throw refused(`${date} has no name.`, 'csv');
    // Spreading counts code points, so an emoji stored as two UTF-16 units counts as one
    // character.
    if ([...name].length > MAX_NAME_LENGTH) {
      throw refused(`The name for ${date} has more than ${MAX_NAME_LENGTH} characters.`, 'csv');
    }
    names.set(date, name);
  }
  // ISO dates sort as text in calendar order, and the map holds no date twice, so the comparison
  // needs no case for equals.
  return [...names].map(([date, name]) => ({ date, name })).sort((a, b) => (a.date < b.date ? -1 : 1));
}

/**
 * Returns the error for the caller to throw, so that the compiler sees where the flow ends.
 */
function refused(message: string, field: string): AppError {
  return new AppError('invalid_input', message, { field });
}
