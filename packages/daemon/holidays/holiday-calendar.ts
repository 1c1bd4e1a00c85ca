import { listOwnerHolidays, type OwnerHolidayRow } from '#engine/storage/workspace/owner-holidays.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TimelineHoliday } from '#shared/daemon-registry/holidays.ts';
import { HOLIDAY_REGIONS, type HolidayRegion } from '#shared/holiday-regions.ts';
import bundled from './au-holidays.json' with { type: 'json' };

export const BUNDLED_SOURCE = bundled.source;
export const BUNDLED_FIRST_YEAR = bundled.firstYear;
export const BUNDLED_LAST_YEAR = bundled.lastYear;

type Origin = TimelineHoliday['origin'];

/** Every public holiday of one state or territory in one year. */
interface YearList {
  origin: Origin;
  /** The data file, or the owner's list, that it comes from. */
  source: string;
  names: ReadonlyMap<string, string>;
}

/** A year as a timeline shows it. */
export interface HolidayYear {
  year: number;
  origin: Origin;
  sources: string[];
  holidays: TimelineHoliday[];
}

/** A state's or territory's year that the owner entered. */
export interface OwnYear {
  id: string;
  region: HolidayRegion;
  year: number;
  rows: [OwnerHolidayRow, ...OwnerHolidayRow[]];
}

export function isBundled(year: number): boolean {
  return year >= BUNDLED_FIRST_YEAR && year <= BUNDLED_LAST_YEAR;
}

/** What is known of the holidays of each region and year: the data that comes with the product, then the owner's. */
export class HolidayCalendar {
  readonly ownYears: readonly OwnYear[];

  constructor(workspace: WorkspaceStore) {
    const years = Map.groupBy(listOwnerHolidays(workspace), ({ region, year }) => `own-${region}-${year}`);
    this.ownYears = [...years].map(([id, group]) => {
      const rows = group as OwnYear['rows'];
      const { region, year } = rows[0];
      return { id, region, year, rows };
    });
  }

  /** The years that are known in full, in order. */
  years(region: HolidayRegion | null): HolidayYear[] {
    const years = new Set(this.ownYears.map(({ year }) => year));
    for (let year = BUNDLED_FIRST_YEAR; year <= BUNDLED_LAST_YEAR; year += 1) years.add(year);
    return [...years].sort((a, b) => a - b).flatMap((year) => this.#year(region, year) ?? []);
  }

  #year(region: HolidayRegion | null, year: number): HolidayYear | null {
    const lists = HOLIDAY_REGIONS.map((each) => this.#list(each, year));
    if (region === null) return nationalYear(year, lists);
    const own = this.#list(region, year);
    return own && regionYear(year, own, lists);
  }

  #list(region: HolidayRegion, year: number): YearList | null {
    if (isBundled(year)) {
      const days = Object.entries<string>(bundled.regions[region]);
      const names = new Map(days.filter(([date]) => date.startsWith(`${year}-`)));
      return { origin: 'bundled', source: BUNDLED_SOURCE.id, names };
    }
    const own = this.ownYears.find((each) => each.region === region && each.year === year);
    if (!own) return null;
    const names = new Map(own.rows.map(({ holiday_date, name }) => [holiday_date, name]));
    return { origin: 'owner', source: own.id, names };
  }
}

function regionYear(year: number, own: YearList, lists: (YearList | null)[]): HolidayYear {
  const { origin, source, names } = own;
  const holidays = [...names].map(([date, name]): TimelineHoliday => {
    return { date, name, scope: isEverywhere(date, lists) ? 'national' : 'state', origin };
  });
  return { year, origin, sources: [source], holidays };
}

/** Null while one region's list is missing: no day can be told to be a holiday there too. */
function nationalYear(year: number, lists: (YearList | null)[]): HolidayYear | null {
  const known = lists.filter((list) => list !== null);
  if (known.length < lists.length) return null;
  const origin = known.some((list) => list.origin === 'owner') ? 'owner' : 'bundled';
  const dates = [...known[0]!.names.keys()].filter((date) => isEverywhere(date, lists));
  return {
    year,
    origin,
    sources: [...new Set(known.map(({ source }) => source))],
    holidays: dates.map((date) => ({ date, name: usualName(known, date), scope: 'national', origin })),
  };
}

function isEverywhere(date: string, lists: (YearList | null)[]): boolean {
  return lists.every((list) => list?.names.has(date));
}

/** South Australia has a name of its own for Boxing Day. */
function usualName(lists: YearList[], date: string): string {
  const names = Map.groupBy(lists, ({ names }) => names.get(date)!);
  return [...names].sort(([, a], [, b]) => b.length - a.length)[0]![0];
}
