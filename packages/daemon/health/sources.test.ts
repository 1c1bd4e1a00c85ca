/*
 * Pins down how long a site may go without visits before visits() turns from ok to attention. Each
 * case stores daily rows from 100 days before a fixed last day, then a number of days without a
 * report, and compares the state, the date and the wording.
 */
import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { visits } from './sources.ts';

/**
 * A bare date is parsed as UTC, so getUTCDay names the right weekday in any time zone; 0 is Sunday
 * and 6 is Saturday.
 */
const isWeekday = (date: string) => ![0, 6].includes(new Date(date).getUTCDay());

// The first two cases sit on either side of the limit for a site with daily visits. A date ending
// in 1 is the 1st, 11th, 21st or 31st, which makes visits rare, and 30 quiet days are then still
// well.
test.each<[what: string, daysWithout: number, on: (date: string) => number, isWell: boolean]>([
  ['a site whose tag is gone for ten days', 10, () => 5, true],
  ['a site whose tag is gone for eleven days', 11, () => 5, false],
  ['an office that nobody looks for at weekends', 11, (date) => (isWeekday(date) ? 1 : 0), false],
  ['a site with a visit every ten days, a month later', 30, (date) => (date.endsWith('1') ? 1 : 0), true],
  ['the same after two months', 62, (date) => (date.endsWith('1') ? 1 : 0), false],
])('visits of %s', async (_what, daysWithout, on, isWell) => {
  // A Friday that ends in 1, so all of the patterns above have a visit on it and dataThrough is
  // the same in each case.
  const last = '2026-12-11';
  const stores = await openWorkspace();
  const siteUid = siteIn(stores.workspace, { ga4_property_id: '2000' });
  const site = getSite(stores.workspace, siteUid)!;
  const nothing = { engagedSessions: 0, keyEventsRaw: 0, organicSessions: 0, aiAssistantSessions: 0 };
  const unknown = { aiAssistantChannelSessions: null, aiAssistantSourceSessions: null, gbpSessions: null };
  upsertGa4Daily(stores.workspace, {
    siteUid,
    propertyId: 'properties/2000',
    gbpSessionsStatus: 'not_configured',
    rows: datesBetween(addDays(last, -100), addDays(last, daysWithout)).map((date) =>
      date > last
        ? { date, reported: false }
        : {
            date,
            reported: true,
            sessions: on(date),
            ...nothing,
            ...unknown,
          },
    ),
  });
  expect(visits({ stores }, site)).toMatchObject({
    dataThrough: last,
    state: isWell ? 'ok' : 'attention',
    detail: expect.stringContaining(isWell ? 'Collected up to' : 'has shown no visits since'),
  });
});
