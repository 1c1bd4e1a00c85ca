import { titleTest } from '#gsc-segments/business-names.ts';
import { parseCsv } from '#shared/csv.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { writtenDay } from '#shared/written-day.ts';
import { PROFILE_FIGURES, type ProfileFigure } from './profile-metrics.ts';

/** What the columns of an export can be called, in lower case and without signs, also with "Business" before it. */
const HEADINGS = {
  date: ['date', 'day'],
  name: ['name'],
  calls: ['calls', 'phone calls', 'call clicks', 'calls made'],
  directions: ['directions', 'direction requests', 'directions requests'],
  websiteClicks: ['website clicks', 'website visits', 'websites clicks', 'clicks to website'],
  keyword: ['search term', 'search terms', 'search query', 'search keyword', 'keyword', 'query'],
  impressions: ['impressions', 'search impressions'],
} satisfies Record<string, string[]>;

type Column = keyof typeof HEADINGS;

/** As in "GMB insights (Performance Report) - 2026-9-29 - 2026-10-28 - a1b2c3.csv". */
const NAMED_DAYS = /(\d{4}-\d\d?-\d\d?)[^\d\n]+(\d{4}-\d\d?-\d\d?)(?!\d)/;
const TITLE = new RegExp(`^(?:\\s*(?:.*\\.csv|.*${NAMED_DAYS.source}).*)*`, 'i');

export interface ProfileCsv {
  rows: number;
  days: string[];
  /** Google's own file has no dates, only a row for each business. Its figures are of all days together, up to the last. */
  isByDay: boolean;
  /** Each figure by day; one without a value on any row of a day isn't there. */
  figures: Record<ProfileFigure, Map<string, number>>;
  /** Impressions by day and search term; null where the file has no number, as for few impressions. */
  keywords: Map<string, Map<string, number | null>>;
}

/** The figures in an exported file, with the rows of one day added up. None can be of a later day than the latest. */
export function readProfileCsv(
  csvText: string,
  fileName: string,
  siteName: string,
  latest: string,
): ProfileCsv {
  // Above the text stands the file's name, put there by the window, by who pastes it, or by both.
  const [title] = TITLE.exec(csvText)!;
  const [first = [], ...lines] = parseCsv(csvText.slice(title.length));
  const headings = first.map((heading) =>
    heading
      .toLowerCase()
      .replaceAll(/[^a-z]+/g, ' ')
      .trim()
      .replace(/^business /, ''),
  );
  const place = (column: Column) => headings.findIndex((name) => HEADINGS[column].includes(name));
  const columns = Object.fromEntries(
    (Object.keys(HEADINGS) as Column[]).map((column) => [column, place(column)]),
  ) as Record<Column, number>;
  const hasFigures = [...PROFILE_FIGURES, 'keyword' as const].some((column) => columns[column] >= 0);
  const isByDay = columns.date >= 0;
  if (!(isByDay || columns.name >= 0) || !hasFigures) {
    throw refused(
      'The first line must name the columns: Date, and Calls, Directions, Website clicks or Search term.',
    );
  }

  const cell = (line: string[], column: Column) => line[columns[column]] ?? '';
  const told = lines.filter((line) => {
    // The last line of some exports adds up the others. The first one of Google's explains the columns.
    const isTotal = /^(grand )?totals?$/i.test(cell(line, isByDay ? 'date' : 'name'));
    return !isTotal && (isByDay || cell(line, 'name') !== '');
  });
  const isOwn = titleTest(siteName);
  const own = told.filter((line) => isOwn(cell(line, 'name')));
  const rows = !isByDay && own.length === 1 ? own : told;
  const named = isByDay ? null : daysOfBusiness(rows.length, [fileName, title], latest);
  const dates = rows.map((line) => named?.at(-1) ?? dayOf(cell(line, 'date'), latest));
  const days = [...new Set(named ?? dates.flatMap((day) => day ?? []))].sort();
  const lastDay = days.at(-1);
  if (!lastDay) throw refused('There is no row with a date.');

  const figures = { calls: new Map(), directions: new Map(), websiteClicks: new Map() };
  const keywords: ProfileCsv['keywords'] = new Map();
  for (const [index, line] of rows.entries()) {
    for (const figure of PROFILE_FIGURES) {
      const count = countIn(cell(line, figure));
      if (count === null) continue;
      const day = dates[index];
      if (!day) throw refused(`A row with ${cell(line, figure)} ${HEADINGS[figure][0]} has no date.`);
      figures[figure].set(day, (figures[figure].get(day) ?? 0) + count);
    }
    const keyword = cell(line, 'keyword').toLowerCase().replaceAll(/\s+/g, ' ');
    if (keyword === '') continue;
    // Search terms are often given for the whole time, without a day.
    const day = dates[index] ?? lastDay;
    const ofDay = keywords.get(day) ?? new Map<string, number | null>();
    const impressions = countIn(cell(line, 'impressions'));
    const before = ofDay.get(keyword) ?? null;
    ofDay.set(keyword, impressions === null ? before : (before ?? 0) + impressions);
    keywords.set(day, ofDay);
  }
  return { rows: rows.length, days, isByDay, figures, keywords };
}

/** The first and the last day that the name of Google's file tells. */
function daysOfBusiness(businesses: number, names: string[], latest: string): string[] {
  if (businesses === 0) throw refused('There is no row with a business.');
  if (businesses > 1) {
    throw refused(
      `The file has ${businesses} businesses. Leave only the line of this one below the headings.`,
    );
  }
  const [, ...written] = names.map((name) => NAMED_DAYS.exec(name)).find(Boolean) ?? [];
  const [first, last] = written.map((day) => writtenDay(day.replaceAll(/-(\d)\b/g, '-0$1')));
  if (!first || !last || first > last) {
    throw refused(
      'Only the name of Google’s file says which days it is of. Paste that into a line above the rest, such as “GMB insights - 2026-11-1 - 2026-11-30.csv”.',
    );
  }
  if (last > latest) throw refused(`The file’s last day, ${last}, lies ahead.`);
  return [first, last];
}

/** Null for an empty cell; a text that is no date is refused, since its figures would be lost. */
function dayOf(text: string, latest: string): string | null {
  const day = writtenDay(text);
  // Most likely the month stands first. Stored, it would outshine every later figure until that day.
  if (day && day > latest)
    throw refused(`"${text}" lies ahead. Dates are read with the day before the month.`);
  if (day || text === '') return day;
  throw refused(`"${text.slice(0, 40)}" is no date such as 2026-11-22 or 22/11/2026.`);
}

function countIn(text: string): number | null {
  // Few impressions are given only as fewer than a number, and some figures are withheld.
  if (['', '-', '–', '—', 'n/a', '***'].includes(text.toLowerCase()) || text.startsWith('<')) return null;
  const count = /^\d+$|^\d{1,3}(,\d{3})+$/.test(text) ? Number(text.replaceAll(',', '')) : Number.NaN;
  if (Number.isSafeInteger(count)) return count;
  throw refused(`"${text.slice(0, 40)}" is no number.`);
}

export function refused(message: string): AppError {
  return new AppError('invalid_input', message, { field: 'csvText' });
}
