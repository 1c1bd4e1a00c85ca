import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { visits } from './sources.ts';

const isWeekday = (date: string) => ![0, 6].includes(new Date(date).getUTCDay());

test.each<[what: string, last: string, daysWithout: number, on: (date: string) => number, isWell: boolean]>([
  ['a site whose tag is gone for ten days', '2026-05-12', 10, () => 5, true],
  ['a site whose tag is gone for eleven days', '2026-05-12', 11, () => 5, false],
  ['one with a visit a day, eleven days later', '2026-05-12', 11, () => 1, false],
  [
    'an office that nobody looks for at weekends',
    '2026-05-12',
    11,
    (date) => (isWeekday(date) ? 3 : 0),
    false,
  ],
  ['a site before Christmas', '2026-12-12', 11, () => 4, false],
  ['a site with a visit a day that is closed over Christmas', '2026-12-19', 22, () => 1, true],
  ['the same in February', '2026-12-19', 40, () => 1, false],
  ['a site with a visit a week', '2026-05-12', 30, (date) => (date.endsWith('5') ? 1 : 0), true],
  [
    'one that was tried out on its first day',
    '2026-05-12',
    60,
    (date) => (date === '2026-05-12' ? 90 : 0),
    true,
  ],
])('visits of %s', async (_what, last, daysWithout, on, isWell) => {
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
            sessions: Math.max(on(date), date === last ? 1 : 0),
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
