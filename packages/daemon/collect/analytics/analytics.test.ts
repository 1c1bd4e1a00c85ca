/*
 * Runs the Google Analytics collector against a made-up Google and a real workspace store, and
 * checks the stored days, the breakdowns and what the site's owner is told. Each test collects,
 * changes what Google shows or moves the clock, and collects again, since most rules are about
 * what a later reading may do to figures that are already stored. The first collection runs on 8
 * December 2026 in Sydney, and the last day it stores is 5 December.
 */
import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { type Ga4DayRow, listGa4Daily, upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { type Ga4OrganicDimension, ga4OrganicBreakdown } from '#engine/storage/workspace/ga4-organic.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import type { AnalyticsProperty } from '#test/world/google/analytics.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';
import { analytics } from './analytics.ts';

const PROPERTY = 'properties/2000';

/**
 * The tests keep hold of `inGoogle`, the same object that the made-up Google answers from, so
 * changing it changes the next report. The spaces around the property ID check that it is stored
 * and compared in its normal form, and `enquiry` is the one key event that counts.
 */
async function worldWith(property: Omit<AnalyticsProperty, 'propertyId'>) {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const inGoogle = { propertyId: '2000', ...property };
  world.google.analytics.properties.push(inGoogle);
  const { site } = await world.call('sites.create', {
    slug: 'northside',
    name: 'Northside Plumbing',
    domain: 'northside.com.au',
    url: 'https://northside.com.au',
    ga4PropertyId: ' 2000 ',
    keyEvents: ['enquiry'],
  });
  const { context } = world.service;
  const { workspace } = context.stores;
  return {
    world,
    siteUid: site.site_uid,
    inGoogle,
    // The site is read from the store anew for each collection, as the collector is given a row
    // and not an ID.
    collect: () =>
      analytics.collect(getSite(workspace, site.site_uid)!, {
        service: context,
        signal: new AbortController().signal,
        safePoint() {},
        runId: null,
      }),
    days: () => listGa4Daily(workspace, site.site_uid, { propertyId: PROPERTY }).map(inShort),
    breakdown(dimension: Ga4OrganicDimension) {
      const { rows, knownDays, truncatedDays } = ga4OrganicBreakdown(
        workspace,
        site.site_uid,
        PROPERTY,
        dimension,
        '2026-01-01',
        '2026-12-31',
        10,
      );
      return [rows.map(({ key, sessions }) => `${key} ${sessions}`), knownDays, truncatedDays];
    },
  };
}

/** All sessions, engaged ones, key events, organic ones, and those from AI assistants. */
function inShort(day: Ga4DayRow) {
  const { date, sessions, engaged_sessions, key_events_raw, organic_sessions, ai_assistant_sessions } = day;
  return [date, sessions, engaged_sessions, key_events_raw, organic_sessions, ai_assistant_sessions];
}

/**
 * Without a channel, source or landing page, a visit counts as one from Google's organic search
 * that landed on "/".
 */
const visit = { sessions: 1, engagedSessions: 1 };

test('each day has its visits, one that Google leaves out has none once a later one has some, and breakdowns add up', async () => {
  const { world, inGoogle, collect, days, breakdown } = await worldWith({
    visits: [
      {
        ...visit,
        date: '2026-12-02',
        sessions: 5,
        landingPage: '/prices',
        keyEvents: { enquiry: 2, scroll: 9 },
      },
      { ...visit, date: '2026-12-02', sessions: 3, engagedSessions: 0, source: 'bing' },
      { ...visit, date: '2026-12-02', channel: 'AI Assistant', source: 'chatgpt.com', sessions: 2 },
      // Google's own channel doesn't know every assistant.
      { ...visit, date: '2026-12-02', channel: 'Referral', source: 'www.perplexity.ai' },
      { ...visit, date: '2026-12-04', channel: 'Direct', source: '(direct)' },
      { ...visit, date: '2026-12-07', sessions: 4 },
      // Today is not over in Sydney.
      { ...visit, date: '2026-12-08' },
    ],
  });
  expect(await collect()).toEqual({ got: 'Visits up to 4 Dec 2026.', missing: [] });
  // 2 December adds up to 5 + 3 + 2 + 1 = 11 sessions, of which 5 + 3 = 8 are organic and 2 + 1 =
  // 3 come from assistants. Its key events are 2, because `scroll` isn't among the site's own. 3
  // December is a true zero, since the 4th has visits; nothing later vouches for the 5th, so it
  // stays null.
  expect(days()).toEqual([
    ['2026-12-02', 11, 3, 2, 8, 3],
    ['2026-12-03', 0, 0, 0, 0, 0],
    ['2026-12-04', 1, 1, 0, 0, 0],
    ['2026-12-05', null, null, null, null, null],
    // Google is still counting the visits of later days.
  ]);
  // The three known days are 2 to 4 December. The last two have no organic sessions, which is
  // knowledge as well, so they count although they have no rows.
  expect(breakdown('sessionSource')).toEqual([['google 5', 'bing 3'], 3, 0]);
  expect(breakdown('landingPage')).toEqual([['/prices 5', '/ 3'], 3, 0]);

  // Once it has, there are more of them, and a withheld row no longer means none.
  inGoogle.visits!.push({ ...visit, date: '2026-12-07', sessions: 2, source: 'duckduckgo' });
  inGoogle.metadata = { subjectToThresholding: true };
  await world.clock.sleep(3 * DAY_MS);
  await collect();
  expect(days()[0]![0]).toBe('2026-12-02');
  // 7 December has 4 + 2 = 6 sessions. Its key events and visits from assistants are null instead
  // of 0, because under thresholding a missing row may have been withheld.
  expect(days().slice(-3)).toEqual([
    ['2026-12-06', null, null, null, null, null],
    ['2026-12-07', 6, 2, null, 6, null],
    ['2026-12-08', 1, 1, null, 1, null],
  ]);
  // 4 December had no organic visits that anybody knows of.
  expect(breakdown('sessionSource')).toEqual([['google 10', 'bing 3', 'duckduckgo 2'], 4, 0]);
  // Days without visits don't move the date in the answer, however many have passed.
  await world.clock.sleep(40 * DAY_MS);
  expect(await collect()).toMatchObject({ got: 'Visits up to 8 Dec 2026.' });
});

test('days that were stored as gaps are read once more, and told apart from those that Google withheld', async () => {
  const isSunday = (date: string) => new Date(date).getUTCDay() === 0;
  const open = datesBetween('2026-09-01', '2026-12-04').filter((date) => !isSunday(date));
  const { world, siteUid, inGoogle, collect, days, breakdown } = await worldWith({
    visits: open.map((date) => ({ ...visit, date })),
    metadata: { subjectToThresholding: true },
  });
  const { workspace } = world.service.context.stores;
  const gaps = () => days().filter(([, sessions]) => sessions === null).length;
  await collect();
  // These are the 13 Sundays from 6 September to 29 November, and 5 December. Under thresholding
  // not even a day between two open ones may be taken for zero.
  expect(gaps()).toBe(14);
  delete inGoogle.metadata;
  // Of the gaps, only Sunday 29 November lies within the twelve days before the latest one and
  // becomes zero.
  await collect();
  // The latest days are always read again, of older ones Google has said that it withholds them.
  expect(gaps()).toBe(13);
  // As an earlier version left them.
  run(workspace.db, "DELETE FROM metric_observations WHERE metric_key = 'ga4_withheld'");
  await collect();
  // The last day has no later one with visits yet.
  expect(gaps()).toBe(1);
  // Every day but the last has a breakdown. The Sundays got an empty one, as their organic
  // sessions are now known to be 0.
  expect(breakdown('landingPage').slice(1)).toEqual([days().length - 1, 0]);
  // The 28 days up to 4 December hold four Sundays, which leaves 24 days with one session each.
  const month = await world.call('site.organicTraffic', { siteUid, days: 28 });
  expect(month).toMatchObject({ state: 'complete', organicSessions: 24, landingPages: { knownDays: 28 } });
});

test('what is known of a day stays when an older gap is read again and Google withholds more than before', async () => {
  const { world, siteUid, inGoogle, collect, days } = await worldWith({
    visits: datesBetween('2026-10-01', '2026-12-04').map((date) => ({ ...visit, date })),
  });
  const { workspace } = world.service.context.stores;
  await collect();
  // This is 10 October: too old to be read again for its own sake, but later than the gap made
  // below, so the next report covers it.
  const known = days()[9];
  upsertGa4Daily(workspace, {
    siteUid,
    propertyId: PROPERTY,
    gbpSessionsStatus: 'not_configured',
    rows: [{ date: '2026-10-05', reported: false }],
  });
  inGoogle.metadata = { subjectToThresholding: true };
  await collect();
  // The gap of 5 October is filled, as Google does show its visit. 10 October keeps its zeros,
  // which the same report could only have turned into null.
  expect(days()[4]!.slice(0, 2)).toEqual(['2026-10-05', 1]);
  expect(days()[9]).toEqual(known);
});

test('visits from search that Google once showed stay known when it withholds them later', async () => {
  const { inGoogle, collect, days } = await worldWith({
    visits: datesBetween('2026-12-01', '2026-12-04').map((date) => ({ ...visit, date, sessions: 3 })),
  });
  await collect();
  const known = days()[2];
  // The day's total stays at 3 while its organic row disappears, which together with thresholding
  // looks as if Google withheld it.
  inGoogle.visits = inGoogle.visits!.map((each) =>
    each.date === '2026-12-03' ? { ...each, channel: 'Direct' } : each,
  );
  inGoogle.metadata = { subjectToThresholding: true };
  await collect();
  // Position 4 holds the organic sessions. The earlier 3 stays because it still fits into the
  // day's total of 3.
  expect(days()[2]![4]).toBe(known![4]);
});

test('figures from a sample are told from counted ones, until Google has counted them', async () => {
  const { world, siteUid, inGoogle, collect } = await worldWith({
    visits: [
      { ...visit, date: '2026-12-03' },
      { ...visit, date: '2026-12-04' },
    ],
    metadata: { samplingMetadatas: [{ samplesReadCount: '500', samplingSpaceSize: '9000' }] },
  });
  const caveats = async () => (await world.call('site.organicTraffic', { siteUid, days: 2 })).caveats;
  expect(await collect()).toMatchObject({ got: expect.stringContaining('from a sample') });
  expect(await caveats()).toEqual(['Google estimated the visits of 2 days from a sample.']);
  // A day that was only estimated puts up no earlier total to compare with, so the counted figures
  // replace it whatever their size.
  delete inGoogle.metadata;
  await collect();
  expect(await caveats()).toEqual([]);
});

test('visits that Google Analytics shows only half of for two days are whole afterwards, the oldest too', async () => {
  const dates = datesBetween('2026-11-01', '2026-12-31');
  const { world, inGoogle, collect, days, breakdown } = await worldWith({
    visits: dates.map((date) => ({ ...visit, date, sessions: 8 })),
  });
  await collect();
  const all = inGoogle.visits!;
  // 4 of 8 is less than the three quarters that a stored day asks for before it gives way. Without
  // that rule 23 and 24 November would keep the 4, as they are no longer among the days read once
  // Google shows all visits again.
  inGoogle.visits = all.map((each) => ({ ...each, sessions: 4 }));
  for (let day = 0; day < 2; day += 1) {
    await world.clock.sleep(DAY_MS);
    await collect();
  }
  inGoogle.visits = all;
  await world.clock.sleep(DAY_MS);
  await collect();
  expect(days().filter(([, sessions]) => sessions !== 8)).toEqual([]);
  // The breakdowns have to come through too: a stored one that adds up to 8 isn't replaced by one
  // of 4.
  expect(breakdown('sessionSource')).toEqual([[`google ${8 * days().length}`], days().length, 0]);
});
