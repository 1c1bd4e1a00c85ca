/*
 * Reads and saves the one holiday region a site may have. A missing row stands for null, so
 * clearing the region deletes the row and reading turns its absence back into null.
 */
import type { HolidayRegion } from '#shared/holiday-regions.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** The state or territory whose holidays a site's timeline shows; null for the national ones alone. */
export function siteHolidayRegion({ db }: WorkspaceStore, siteUid: string): HolidayRegion | null {
  const row = get<{ region: HolidayRegion }>(
    db,
    'SELECT region FROM site_holiday_regions WHERE site_uid = :siteUid',
    { siteUid },
  );
  return row?.region ?? null;
}

export function saveSiteHolidayRegion(
  { db }: WorkspaceStore,
  siteUid: string,
  region: HolidayRegion | null,
): void {
  writeTx(db, () => {
    // Null is kept as no row at all; deleting when there is none changes nothing.
    if (region === null) {
      run(db, 'DELETE FROM site_holiday_regions WHERE site_uid = :siteUid', { siteUid });
      return;
    }
    // The conflict on `site_uid` keeps one row for a site, so saving NSW and then WA leaves WA.
    run(
      db,
      `INSERT INTO site_holiday_regions (site_uid, region, updated_at) VALUES (:siteUid, :region, :now)
       ON CONFLICT (site_uid) DO UPDATE SET region = excluded.region, updated_at = excluded.updated_at`,
      { siteUid, region, now: isoUtcNow() },
    );
  });
}
