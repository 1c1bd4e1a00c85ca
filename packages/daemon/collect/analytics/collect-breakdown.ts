/*
 * Brings the stored breakdowns of organic sessions up to date for one dimension. Which days to ask
 * about, and what each should add up to, comes from the daily figures, so `collectVisits` has to
 * have stored those first. Google's rows are fetched in batches of days, regrouped by day, tidied
 * by `breakdownItems` and written in portions. Days that are known to have no organic sessions are
 * filled in last, without a request.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { all } from '#engine/storage/query.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import {
  type Ga4OrganicDayInput,
  type Ga4OrganicDimension,
  type Ga4OrganicItem,
  latestGa4OrganicDate,
  replaceGa4Organic,
} from '#engine/storage/workspace/ga4-organic.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { sumOf } from '#shared/sum.ts';
import { analyticsReport } from '../../sources/google/analytics-report.ts';
import type { CollectHelpers } from '../collector.ts';
import { breakdownItems } from './breakdown-items.ts';
import { CHANGING_DAYS } from './collect-visits.ts';
import { isoDay } from './sessions-by-day.ts';
import { FROM_ORGANIC_SEARCH } from './sessions-filters.ts';

/** Google is asked for so many days in one request. */
const DAYS_AT_ONCE = 31;
/** So much is written at once, which is done before anybody notices that the service is busy. */
const ITEMS_AT_ONCE = 500;

/** Reads where the organic sessions of the stored days came from, or where they landed. */
export async function collectBreakdown(
  siteUid: string,
  property: string,
  dimension: Ga4OrganicDimension,
  { service, signal }: Pick<CollectHelpers, 'service' | 'signal'>,
): Promise<void> {
  const { workspace } = service.stores;
  const latest = latestGa4OrganicDate(workspace, siteUid, property, dimension);
  // Goes back as many days as `collectVisits` does, because the totals of those days may just have
  // changed.
  const startDate = latest ? addDays(latest, -CHANGING_DAYS) : undefined;
  const stored = listGa4Daily(workspace, siteUid, { propertyId: property, startDate });
  const dates = stored.filter(({ reported }) => reported === 1).map(({ date }) => date);
  const organic = new Map(stored.map((day) => [day.date, day.organic_sessions]));
  // With 8 sessions stored for a total of 8, a new breakdown of 4 is dropped. A day that isn't in
  // this set takes whatever Google shows, even if it doesn't add up.
  const whole = wholeBreakdowns(workspace, siteUid, property, dimension);
  for (let start = 0; start < dates.length; start += DAYS_AT_ONCE) {
    // Gaps aren't in `dates`, so the range from the first to the last day of a batch can cover
    // some. Rows for them are never looked up below.
    const batch = dates.slice(start, start + DAYS_AT_ONCE);
    const { rows } = await analyticsReport(
      service,
      {
        property,
        startDate: batch[0]!,
        endDate: batch.at(-1)!,
        dimensions: ['date', dimension],
        metrics: ['sessions', 'engagedSessions'],
        filter: FROM_ORGANIC_SEARCH,
      },
      signal,
    );
    const byDay = Map.groupBy(rows, ({ keys: [date = ''] }) => isoDay(date));
    // Goes through the days asked for, not the rows received, so that a day without rows gets an
    // empty breakdown.
    const days = batch.map((date) => {
      const items = (byDay.get(date) ?? []).map(
        ({ keys: [, key = ''], figures: [sessions = 0, engagedSessions = 0] }): Ga4OrganicItem => ({
          key,
          sessions,
          engagedSessions,
        }),
      );
      return { date, truncated: false, rows: breakdownItems(items) };
    });
    // What adds up isn't given up for what doesn't: Google sometimes shows only some of the visits.
    const better = days.filter(
      ({ date, rows }) => !whole.has(date) || sumOf(rows, ({ sessions }) => sessions) === organic.get(date),
    );
    for (const few of inPortions(better)) {
      replaceGa4Organic(workspace, siteUid, property, dimension, few);
      // The writes block, so between two portions other work of the service gets its turn.
      await nextTurn();
    }
  }
  // Comes after the batches, so that only days still without a breakdown are found. These may be
  // older than `startDate`.
  const empty = daysWithoutSessions(workspace, siteUid, property, dimension);
  replaceGa4Organic(workspace, siteUid, property, dimension, empty);
}

/** Google need not be asked where nobody came from. */
function daysWithoutSessions(
  { db }: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  dimension: Ga4OrganicDimension,
): Ga4OrganicDayInput[] {
  // The comparison with 0 passes over null, where the number of organic sessions isn't known.
  const days = all<{ date: string }>(
    db,
    `SELECT date FROM ga4_daily AS daily
     WHERE site_uid = :siteUid AND property_id = :propertyId AND organic_sessions = 0 AND NOT EXISTS (
       SELECT 1 FROM ga4_organic_days
       WHERE site_uid = daily.site_uid AND property_id = daily.property_id AND dimension = :dimension
         AND date = daily.date
     )`,
    { siteUid, propertyId, dimension },
  );
  return days.map(({ date }) => ({ date, truncated: false, rows: [] }));
}

/** The days whose stored breakdown adds up to what the day is known to total. */
function wholeBreakdowns(
  { db }: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  dimension: Ga4OrganicDimension,
): Set<string> {
  // A day whose total is null is never equal to anything and so never counts as whole.
  const days = all<{ date: string }>(
    db,
    `SELECT date FROM ga4_organic_days AS broken JOIN ga4_daily AS daily USING (site_uid, property_id, date)
     WHERE site_uid = :siteUid AND property_id = :propertyId AND dimension = :dimension AND truncated = 0
       AND broken.organic_sessions = daily.organic_sessions`,
    { siteUid, propertyId, dimension },
  );
  return new Set(days.map(({ date }) => date));
}

/**
 * A day is never split, as its breakdown is replaced in one go. Days of 300, 150 and 80 items make
 * one portion of 530, so the limit is where a portion ends and not its greatest size.
 */
function* inPortions(days: Ga4OrganicDayInput[]): Generator<Ga4OrganicDayInput[]> {
  let portion: Ga4OrganicDayInput[] = [];
  let items = 0;
  for (const day of days) {
    portion.push(day);
    items += day.rows.length;
    if (items < ITEMS_AT_ONCE) continue;
    yield portion;
    portion = [];
    items = 0;
  }
  // What is left over, which is an empty list when the last day filled a portion or there were no
  // days.
  yield portion;
}
