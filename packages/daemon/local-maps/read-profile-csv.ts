import { parseCsv } from '#shared/csv.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { writtenDay } from '#shared/written-day.ts';
import { PROFILE_FIGURES, type ProfileFigure } from './profile-metrics.ts';

/** What the columns of an export can be called, in lower case and without signs, also with "Business" before it. */
const HEADINGS = {
  date: ['date', 'day'],
  calls: ['calls', 'phone calls', 'call clicks', 'calls made'],
  directions: ['directions', 'direction requests', 'directions requests'],
  websiteClicks: ['website clicks', 'website visits', 'websites clicks', 'clicks to website'],
  keyword: ['search term', 'search terms', 'search query', 'search keyword', 'keyword', 'query'],
  impressions: ['impressions', 'search impressions'],
} satisfies Record<string, string[]>;

type Column = keyof typeof HEADINGS;

export interface ProfileCsv {
  rows: number;
  days: string[];
  /** Each figure by day; one without a value on any row of a day isn't there. */
  figures: Record<ProfileFigure, Map<string, number>>;
  /** Impressions by day and search term; null where the file has no number, as for few impressions. */
  keywords: Map<string, Map<string, number | null>>;
}

/** The figures in an exported file, with the rows of one day added up. None can be of a later day than the last. */
export function readProfileCsv(csvText: string, latest: string): ProfileCsv {
  const [first = [], ...lines] = parseCsv(csvText);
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
  if (columns.date < 0 || !hasFigures) {
    throw refused(
      'The first line must name the columns: Date, and Calls, Directions, Website clicks or Search term.',
    );
  }

  // The last line of some exports adds up the others.
  const rows = lines.filter((line) => !/^(grand )?totals?$/i.test(line[columns.date] ?? ''));
  const cell = (line: string[], column: Column) => line[columns[column]] ?? '';
  const dates = rows.map((line) => dayOf(cell(line, 'date'), latest));
  const days = [...new Set(dates.flatMap((day) => day ?? []))].sort();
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
  return { rows: rows.length, days, figures, keywords };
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
  // Few impressions are given only as fewer than a number.
  if (['', '-', '–', '—', 'n/a'].includes(text.toLowerCase()) || text.startsWith('<')) return null;
  const count = /^\d+$|^\d{1,3}(,\d{3})+$/.test(text) ? Number(text.replaceAll(',', '')) : Number.NaN;
  if (Number.isSafeInteger(count)) return count;
  throw refused(`"${text.slice(0, 40)}" is no number.`);
}

function refused(message: string): AppError {
  return new AppError('invalid_input', message, { field: 'csvText' });
}
