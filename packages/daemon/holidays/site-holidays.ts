import { siteHolidayRegion } from '#engine/storage/workspace/site-holiday-region.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, dayIn, isIsoDate } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type {
  HolidayCoverage,
  HolidayList,
  OwnHolidaySource,
  OwnHolidayYear,
  TimelineHoliday,
} from '#shared/daemon-registry/holidays.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { HolidayRegion } from '#shared/holiday-regions.ts';
import type { Stored } from '../service-context.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import {
  BUNDLED_FIRST_YEAR,
  BUNDLED_LAST_YEAR,
  BUNDLED_SOURCE,
  HolidayCalendar,
  type HolidayYear,
  isBundled,
  type OwnYear,
} from './holiday-calendar.ts';

type Span = HolidayCoverage['spans'][number];
type Stretch = HolidayCoverage['missing'][number];

/** The sixteen months that Search Console looks back, and the timeline with it. */
const USUAL_WINDOW_DAYS = 485;

/** The holidays of a window and the owner's lists of every region. Without a window, that of the whole timeline. */
export function listHolidays({ stores }: Stored, input: DaemonInput<'holidays.list'> = {}): HolidayList {
  const { workspace } = stores;
  const site = input.siteUid ? requireSite(workspace, { siteUid: input.siteUid }) : null;
  const today = dayOfSite(site, new Date());
  const to = day(input.to, 'to') ?? (input.from && input.from > today ? input.from : today);
  const from = day(input.from, 'from') ?? addDays(to, 1 - USUAL_WINDOW_DAYS);
  if (from > to) throw new AppError('invalid_input', 'The window ends before it begins.', { field: 'to' });
  return {
    siteUid: site?.site_uid ?? null,
    from,
    to,
    ...siteHolidays(workspace, site?.site_uid ?? null, from, to),
    ownYears: new HolidayCalendar(workspace).ownYears.map(ownYear),
  };
}

/** The holidays that a site's timeline shows from one day to another, and for which days that is known. */
export function siteHolidays(
  workspace: WorkspaceStore,
  siteUid: string | null,
  from: string,
  to: string,
): { holidays: TimelineHoliday[]; coverage: HolidayCoverage } {
  const region = siteUid === null ? null : siteHolidayRegion(workspace, siteUid);
  const calendar = new HolidayCalendar(workspace);
  const years = calendar.years(region);
  const isShown = ({ date }: TimelineHoliday) => date >= from && date <= to;
  return {
    holidays: years.flatMap(({ holidays }) => holidays.filter(isShown)),
    coverage: coverage(region, years, calendar.ownYears, missingStretches(years, from, to)),
  };
}

function coverage(
  region: HolidayRegion | null,
  years: HolidayYear[],
  ownYears: readonly OwnYear[],
  missing: Stretch[],
): HolidayCoverage {
  const used = new Set(years.flatMap(({ sources }) => sources));
  const { id, sha256, ...source } = BUNDLED_SOURCE;
  return {
    region,
    dataFrom: `${BUNDLED_FIRST_YEAR}-01-01`,
    dataThrough: `${BUNDLED_LAST_YEAR}-12-31`,
    coversWindow: missing.length === 0,
    source,
    spans: years.reduce<Span[]>(addYear, []),
    missing,
    sources: [{ id, ...source, sha256 }],
    ownSources: ownYears.filter((own) => used.has(own.id)).map(ownSource),
  };
}

/** The years of the bundled data make one span. */
function addYear(spans: Span[], { year, origin, sources }: HolidayYear): Span[] {
  const last = spans.at(-1);
  const through = `${year}-12-31`;
  if (origin === 'bundled' && last?.origin === 'bundled') last.through = through;
  else spans.push({ from: `${year}-01-01`, through, sources, origin });
  return spans;
}

function missingStretches(years: HolidayYear[], from: string, to: string): Stretch[] {
  const known = new Set(years.map(({ year }) => year));
  const missing: Stretch[] = [];
  for (let year = Number(from.slice(0, 4)); year <= Number(to.slice(0, 4)); year += 1) {
    if (known.has(year)) continue;
    const digits = String(year).padStart(4, '0');
    const first = `${digits}-01-01`;
    const last = `${digits}-12-31`;
    const through = last < to ? last : to;
    const before = missing.at(-1);
    if (before && addDays(before.through, 1) === first) before.through = through;
    else missing.push({ from: first > from ? first : from, through });
  }
  return missing;
}

function ownYear(own: OwnYear): OwnHolidayYear {
  const { id: _id, holidayCount: _count, ...year } = ownSource(own);
  const holidays = own.rows.map(({ holiday_date: date, name }) => ({ date, name }));
  return { ...year, holidays, supersededByBundled: isBundled(own.year) };
}

function ownSource({ id, region, year, rows }: OwnYear): OwnHolidaySource {
  const { added_at: addedAt, source_note: note } = rows[0];
  const addedOn = dayIn(workspaceTimeZone(), new Date(addedAt));
  return { id, region, year, addedAt, addedOn, note, holidayCount: rows.length };
}

function day(text: string | undefined, field: string): string | undefined {
  if (!text || isIsoDate(text)) return text || undefined;
  throw new AppError('invalid_input', 'Give the window in days such as 2026-12-08.', { field });
}
