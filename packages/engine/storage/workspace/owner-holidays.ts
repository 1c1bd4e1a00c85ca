import type { HolidayRegion } from '#shared/holiday-regions.ts';
import { all, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** A public holiday that the owner entered. All of one region and year were added together. */
export interface OwnerHolidayRow {
  region: HolidayRegion;
  year: number;
  holiday_date: string;
  name: string;
  added_at: string;
  source_note: string | null;
}

export interface OwnerHolidayYear {
  region: HolidayRegion;
  year: number;
  holidays: readonly { date: string; name: string }[];
  addedAt: string;
  sourceNote: string | null;
}

export function listOwnerHolidays({ db }: WorkspaceStore): OwnerHolidayRow[] {
  return all(db, 'SELECT * FROM owner_holidays ORDER BY region, holiday_date');
}

/** Saves a region's year in place of what was there. */
export function saveOwnerHolidays(
  { db }: WorkspaceStore,
  { region, year, holidays, addedAt, sourceNote }: OwnerHolidayYear,
): void {
  writeTx(db, () => {
    run(db, 'DELETE FROM owner_holidays WHERE region = :region AND year = :year', { region, year });
    for (const { date, name } of holidays) {
      run(
        db,
        `INSERT INTO owner_holidays (region, year, holiday_date, name, added_at, source_note)
         VALUES (:region, :year, :date, :name, :addedAt, :sourceNote)`,
        { region, year, date, name, addedAt, sourceNote },
      );
    }
  });
}

/** Answers how many dates there were. */
export function deleteOwnerHolidays({ db }: WorkspaceStore, region: HolidayRegion, year: number): number {
  return writeTx(db, () =>
    run(db, 'DELETE FROM owner_holidays WHERE region = :region AND year = :year', { region, year }),
  );
}
