/*
 * Feeds readBack with made-up daily figures around one release, and checks the verdict, the length
 * of the periods and what is said to be missing. A function from a date to its clicks is turned
 * into a whole input, of which a test replaces single parts. The first tests leave the rest of the
 * site and the year before empty; later ones fill them in to see whether a verdict holds. The last
 * two draw random days by the hundred, and so check how often a verdict comes, not a single one.
 */
import { expect, test } from 'vitest';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { Random } from '#test/world/seeded/random.ts';
import { type ReadBackInput, readBack } from './read-back.ts';

/**
 * A Tuesday. The other dates follow from it: fourteen days after it end on 24 November, and three
 * more until figures are final lead to TODAY.
 */
const RELEASE = '2026-11-10';
/** The read-back day: two whole weeks are final. */
const TODAY = '2026-11-27';

const NOTHING_ELSE = { otherPages: () => [], yearBefore: () => [], searches: () => [] };

/** A month on either side, with so many clicks a day before and after, and none on days that are missing. */
function input(
  clicks: (date: string, isAfter: boolean) => number | null,
  { final = 14, ...more }: Partial<ReadBackInput> & { final?: number } = {},
): ReadBackInput {
  // The last final day, not today: a test that changes how many days are final has to pass a
  // fitting today itself, or the figures count as late.
  const dataThrough = addDays(RELEASE, final);
  const days = datesBetween(addDays(RELEASE, -28), dataThrough).flatMap((date) => {
    // The release day itself gets the clicks of before, but readBack counts it in neither period.
    const count = clicks(date, date > RELEASE);
    // Null leaves the day out altogether, while 0 keeps it, with 20 impressions. The two mean
    // different things to readBack.
    return count === null ? [] : { date, clicks: count, impressions: 30 * count + 20, position: 5 };
  });
  return {
    releaseDate: RELEASE,
    days,
    dataThrough,
    today: TODAY,
    longest: 28,
    untouched: NOTHING_ELSE,
    ...more,
  };
}

/**
 * Moves by one click around the mean, by the day of the month, so that days vary a little: a mean
 * of 20 gives 21 on the 5th, 19 on the 6th and 20 on the 7th.
 */
const steady = (before: number, after: number) => (date: string, isAfter: boolean) =>
  (isAfter ? after : before) + (Number(date.slice(-2)) % 3) - 1;

// Two ways to be inconclusive: 20 to 21 can't be told from chance, whereas 200 to 225 can, but
// 12.5% is too small a change to matter. A start from zero has no percentage, and must still get a
// verdict.
test.each([
  [20, 30, 'worked', []],
  [30, 20, 'regressed', []],
  [20, 21, 'inconclusive', ['not_significant']],
  [200, 225, 'inconclusive', ['effect_too_small']],
  [0, 3, 'worked', []],
])('from %i to %i clicks a day is %s', (before, after, verdict, reasons) => {
  const answer = readBack(input((_, isAfter) => (isAfter ? after : before)));
  expect(answer).toMatchObject({
    verdict,
    windowDays: 14,
    isFinal: true,
    preStart: '2026-10-27',
    postEnd: '2026-11-24',
  });
  expect(answer.blockers.filter(({ metric }) => metric === 'clicks').map(({ reason }) => reason)).toEqual(
    reasons,
  );
});

test('what is missing is told with the day that it should be there', () => {
  // Five final days hold no whole week, so nothing is compared yet and the periods named are the
  // fourteen days needed. These are final on the 27th, nine days after the 18th.
  const waiting = readBack(input(steady(20, 20), { final: 5, today: '2026-11-18' }));
  expect(waiting).toMatchObject({
    verdict: 'waiting_gsc_lag',
    preClicks: expect.any(Number),
    postClicks: null,
    postStart: null,
    readyDate: TODAY,
    daysUntilReady: 9,
    blockers: [
      {
        reason: 'awaiting_final_post_days',
        have: 5,
        need: 14,
        estimated_additional_days: 9,
        resolvable_by_waiting: true,
      },
    ],
  });
  // Eight final days make one whole week, which is enough for an early verdict, but not for a
  // final one.
  const early = readBack(input(steady(20, 40), { final: 8, today: '2026-11-21' }));
  expect(early).toMatchObject({ verdict: 'worked', windowDays: 7, isFinal: false, readyDate: TODAY });
  // All that are final count, also those that aren't compared before their week is whole.
  const between = readBack(input(steady(20, 20), { final: 12, today: '2026-11-25' }));
  // Twelve days are compared as seven, though the blocker tells all twelve.
  expect(between.windowDays).toBe(7);
  expect(between.blockers[0]).toMatchObject({ have: 12, need: 14 });
  // Google is late: the day has come without the figures.
  expect(readBack(input(steady(20, 40), { final: 8 }))).toMatchObject({ isFinal: false, readyDate: null });
});

test('where little is clicked, the periods grow until there is enough to count', () => {
  // Two clicks on each date divisible by four. Fourteen days hold 6 before the release and 8 after
  // it, 14 of the 20 needed. At that rate 14 * 20 / 14 = 20 days would do, rounded up to three
  // weeks.
  const rare = (date: string) => (Number(date.slice(-2)) % 4 === 0 ? 2 : 0);
  const answer = readBack(input(rare));
  expect(answer).toMatchObject({ verdict: 'inconclusive', isFinal: false, readyDate: '2026-12-04' });
  expect(answer.blockers).toMatchObject([
    { reason: 'awaiting_final_post_days', have: 14, need: 21 },
    { reason: 'insufficient_clicks', have: 14, need: 20, needed_window_days: 21 },
  ]);
  // With 21 days on either side there are 10 and 10 clicks, just enough, so the periods stop there
  // although 28 days are final.
  expect(readBack(input(rare, { final: 28 }))).toMatchObject({ windowDays: 21, isFinal: true });
  // Without any click the periods grow to the longest allowed, and then the answer is final:
  // waiting would add nothing.
  const never = readBack(input(() => 0, { final: 28 }));
  expect(never).toMatchObject({ windowDays: 28, isFinal: true, preClicks: 0, postClicks: 0 });
  expect(never.blockers[0]).toMatchObject({ reason: 'insufficient_clicks', resolvable_by_waiting: false });
});

test('a day that was never collected is no day without clicks', () => {
  // One missing day makes the sum and its change null, since 13 days can't stand for 14, but the
  // average over the known days remains.
  const gap = readBack(input((date) => (date === '2026-11-05' ? null : 20)));
  expect(gap).toMatchObject({
    preKnownDays: 13,
    preClicks: null,
    preDailyClicksAvg: 20,
    clicksDeltaPct: null,
  });
  // Only 6 to 9 November are known before the release, too few for any test to run.
  const young = readBack(input((date) => (date < '2026-11-06' ? null : 20)));
  expect(young).toMatchObject({ verdict: 'inconclusive', isFinal: true, metricTests: [] });
  expect(young.blockers).toMatchObject([{ reason: 'insufficient_baseline_days', have: 4, need: 7 }]);
  // Collected only since long after the release: no figures of that time will come any more.
  const old = readBack(
    input((date) => (date < '2026-12-01' ? null : 20), { final: 60, today: '2027-01-12' }),
  );
  // Final without whole periods: the figures already run past the days needed, and none from
  // before the release exists, so no ready date is named.
  expect(old).toMatchObject({ verdict: 'inconclusive', isFinal: true, readyDate: null, postClicks: null });
  expect(old.blockers.map(({ reason }) => reason)).toEqual(['insufficient_baseline_days']);
});

test('both periods hold the same weekdays, whatever is asked for, missing, or how far the figures reach back', () => {
  // Day 0 is Sunday and day 6 Saturday, so both give a remainder of 0. With weekends this low, one
  // weekend day too many on either side would set the values apart.
  const office = (date: string) => (new Date(date).getUTCDay() % 6 === 0 ? 5 : 40);
  const lengthOf = (more: Parameters<typeof input>[1], clicks: Parameters<typeof input>[0] = office) => {
    const { windowDays, verdict, metricTests } = readBack(input(clicks, more));
    const { pre_value, post_value } = metricTests[0]!;
    return [windowDays, verdict, pre_value === post_value];
  };
  // Ten days are cut to one week, and the 27 asked for below to three.
  expect(lengthOf({ final: 10 })).toEqual([7, 'inconclusive', true]);
  expect(lengthOf({ final: 28, windowDays: 27 })).toEqual([21, 'inconclusive', true]);
  // Eleven days before the release hold one whole week, which limits both periods.
  const young = (date: string) => (date < '2026-10-30' ? null : office(date));
  expect(lengthOf({}, young)).toEqual([7, 'inconclusive', true]);
  // Google lists the pages of a weekend later than those of the days before it.
  const patchy = (date: string) => (['2026-11-21', '2026-11-22'].includes(date) ? null : office(date));
  // The lost weekend takes its match of 7 and 8 November out too: twelve pairs are compared, while
  // the window is still told as fourteen days.
  expect(lengthOf({}, patchy)).toEqual([14, 'inconclusive', true]);
});

test('a page that is found for more searches, far down, has not become worse', () => {
  const answer = input(steady(20, 21));
  const days = answer.days.map((day, index) => ({
    ...day,
    position: (day.date > RELEASE ? 14 : 5) + (index % 3) / 10,
  }));
  // The position falls from about 5 to 14, and its test says so, but only the primary test decides
  // the verdict.
  const { verdict, metricTests } = readBack({ ...answer, days });
  expect(verdict).toBe('inconclusive');
  expect(metricTests.find(({ metric }) => metric === 'position')).toMatchObject({
    role: 'informational',
    direction: 'regressed',
  });
});

test.each([
  ['after the release', '2026-11-16', '2026-11-18', 80],
  ['before it', '2026-11-03', '2026-11-05', 80],
  ['after it, in a newspaper', '2026-11-20', '2026-11-21', 200],
])('a few busy days %s are no change', (_when, first, last, clicks) => {
  // ISO dates sort as text, so plain comparison works; both ends belong to the rush. In the
  // newspaper case two days lift the sum of fourteen from about 280 to 640, and still mustn't
  // count as a gain.
  const rush = (date: string) => date >= first && date <= last;
  expect(readBack(input((date) => (rush(date) ? clicks : steady(20, 20)(date, false)))).verdict).toBe(
    'inconclusive',
  );
  // Nor do they hide one.
  const gain = (date: string, isAfter: boolean) => steady(20, 40)(date, isAfter) + (rush(date) ? 10 : 0);
  expect(readBack(input(gain)).verdict).toBe('worked');
});

// The three numbers are the daily clicks of earlier weeks, of the second week before the release
// and of the last one; the fourth is what followed. In the second row the fourteen days before
// average 12.5 against 5 after, yet the fall came before the release.
test.each([
  ['fell with its release', [20, 20, 20], 5, 'regressed'],
  ['had fallen a week before it', [20, 20, 5], 5, 'inconclusive'],
  ['had mostly fallen by then', [20, 20, 10], 4, 'inconclusive'],
  ['had begun to fall, and lost most by it', [20, 20, 16], 4, 'regressed'],
  ['had fallen, and was brought back', [20, 8, 8], 20, 'worked'],
])('a page that %s', (_what, [before, then, lastWeek], after, verdict) => {
  const clicks = (date: string) => {
    const day = daysSince(date);
    // The second level is never used, as false is passed for isAfter; the level is chosen here by
    // week. The release day counts to the last week.
    return steady(day > 0 ? after : day >= -7 ? lastWeek! : day >= -14 ? then! : before!, 0)(date, false);
  };
  // One week and two must agree, so the verdict doesn't turn as more days come in.
  for (const final of [7, 14]) expect(readBack(input(clicks, { final })).verdict).toBe(verdict);
});

test('a page whose figures begin a week before its release is judged by that week', () => {
  // Leaves exactly seven days before the release, the fewest that are tested, and so only seven of
  // the fourteen after it are compared.
  const young = (date: string, isAfter: boolean) =>
    daysSince(date) < -7 ? null : steady(20, 35)(date, isAfter);
  expect(readBack(input(young)).verdict).toBe('worked');
});

test('a search that led only to other pages lately takes no verdict back', () => {
  const searches = () => [{ date: addDays(RELEASE, -1), own: 0, site: 1 }];
  const { verdict } = readBack(
    input(steady(20, 40), { final: 28, untouched: { ...NOTHING_ELSE, searches } }),
  );
  expect(verdict).toBe('worked');
});

test('a final verdict is held against no searches of later days', () => {
  const asked: string[][] = [];
  const searches = (...period: string[]) => {
    asked.push(period);
    return [];
  };
  readBack(input(steady(20, 40), { final: 28, untouched: { ...NOTHING_ELSE, searches } }));
  // Figures reach to day 28, but fourteen days are enough here, so the lookup is made once and
  // ends with day 14. Later days could otherwise change a verdict already given as final.
  expect(asked).toEqual([[addDays(RELEASE, -28), addDays(RELEASE, 14)]]);
});

test('a page has a season where it rose the year before and fell again since', () => {
  // Grows by 1.6% a day, from about 13 clicks four weeks before to 25 two weeks after, without any
  // step at the release.
  const rising = (date: string) => Math.round(20 * 1.016 ** daysSince(date)) + (dayOfMonth(date) % 3);
  const verdictOf = (clicksYearBefore: (date: string) => number) => {
    const now = input(rising);
    // The year before is given under this year's dates, and reaches 28 days past the release
    // because a season is also measured over a month.
    const dates = datesBetween(addDays(RELEASE, -28), addDays(RELEASE, 28));
    const days = (clicks: (date: string) => number) => dates.map((date) => ({ date, clicks: clicks(date) }));
    return readBack({
      ...now,
      untouched: {
        ...NOTHING_ELSE,
        otherPages: () => days((date) => 60 + (dayOfMonth(date) % 5)),
        yearBefore: () => days(clicksYearBefore),
      },
    }).verdict;
  };
  expect(verdictOf(() => 20)).toBe('worked');
  expect(verdictOf(rising)).toBe('inconclusive');
  // It was new then, and has had as many visits ever since.
  expect(verdictOf((date) => (date > RELEASE ? 17 : 0))).toBe('worked');
});

test('a new page has up to twelve weeks to be found, and one that is found at once is judged as any other', () => {
  // Nothing is clicked until the given day has passed, then 5 to 7 a day. The days made by input
  // are replaced, as they reach back only 28 days and these periods may grow to 84.
  const found = (day: number, final: number) =>
    readBack({
      ...input((date) => (daysSince(date) > day ? 6 : 0), { final }),
      days: datesBetween(addDays(RELEASE, -84), addDays(RELEASE, final)).map((date) => {
        const clicks = daysSince(date) > day ? 5 + (dayOfMonth(date) % 3) : 0;
        return { date, clicks, impressions: 20 * clicks, position: 5 };
      }),
      today: addDays(RELEASE, final + 3),
      longest: 84,
      untouched: {
        ...NOTHING_ELSE,
        otherPages: () =>
          datesBetween(addDays(RELEASE, -84), addDays(RELEASE, 84)).map((date) => ({ date, clicks: 20 })),
      },
    });
  expect(found(0, 14)).toMatchObject({ verdict: 'worked', windowDays: 14, isFinal: true });
  // With no clicks yet there is no rate to estimate from, so the full 84 days are asked for, and
  // three more until they are final.
  expect(found(58, 28)).toMatchObject({
    verdict: 'inconclusive',
    isFinal: false,
    readyDate: addDays(RELEASE, 87),
  });
  // Those of the first days tell too little, though they are enough for any other page.
  expect(found(58, 63)).toMatchObject({ isFinal: false, readyDate: addDays(RELEASE, 87) });
  // Day 63 has seen 30 clicks, short of the 50 that a new page needs; day 70 has seen 72, and
  // there the periods stop, though 84 days are final.
  expect(found(58, 84)).toMatchObject({ verdict: 'worked', windowDays: 70, isFinal: true });
  expect(found(100, 84)).toMatchObject({ verdict: 'inconclusive', windowDays: 84, isFinal: true });
});

test('a verdict is taken back where the rest of the site, or the year before, changed alike', () => {
  // The days after this release run over Christmas, where a change may have come without it.
  const christmas = { releaseDate: '2026-12-17', today: '2027-01-04', final: 14 };
  const verdictOf = (
    factor: number,
    { others = 0, yearBefore = 0 }: { others?: number; yearBefore?: number },
    more: Partial<ReadBackInput> & { final?: number } = {},
  ) => {
    const release = more.releaseDate ?? RELEASE;
    const dates = datesBetween(addDays(release, -28), addDays(release, 14));
    // Multiplies the level from the day after the release on, so a factor of 0.5 takes 20 clicks
    // to 10, plus 0 to 2 by date.
    const days = (before: number, times: number) =>
      dates.map((date) => {
        const clicks = Math.round((date > release ? times : 1) * before) + (dayOfMonth(date) % 3);
        return { date, clicks, impressions: 30 * clicks + 20, position: 5 };
      });
    const { verdict, blockers } = readBack({
      releaseDate: release,
      days: days(20, factor),
      dataThrough: dates.at(-1)!,
      today: TODAY,
      longest: 28,
      ...more,
      untouched: {
        otherPages: () => (others ? days(30, others) : []),
        yearBefore: () => (yearBefore ? days(15, yearBefore) : []),
        searches: () => [],
      },
    });
    // The unit tells the two cases apart: by effect, the clicks did move but the release can't be
    // credited; by p_value, they never moved enough.
    return [verdict, ...blockers.map(({ reason, unit }) => `${reason} by ${unit}`)];
  };
  const takenBack = ['inconclusive', 'not_significant by effect'];
  expect(verdictOf(0.5, { others: 1 })).toEqual(['regressed']);
  expect(verdictOf(0.5, { others: 0.5 })).toEqual(takenBack);
  expect(verdictOf(0.5, { others: 0.5 }, christmas)).toEqual(takenBack);
  expect(verdictOf(0.5, { yearBefore: 0.5 }, christmas)).toEqual(takenBack);
  expect(verdictOf(0.5, {}, christmas)).toEqual(takenBack);
  // Holding steady while the rest halves is no success: the comparison can only take a verdict
  // back, not make one.
  expect(verdictOf(1, { others: 0.5 }, christmas)).toEqual(['inconclusive', 'not_significant by p_value']);
  expect(verdictOf(1.6, { others: 0.5 }, christmas)).toEqual(['worked']);
});

function daysSince(date: string): number {
  return dayNumber(date) - dayNumber(RELEASE);
}

function dayOfMonth(date: string): number {
  return Number(date.slice(-2));
}

test('of a thousand releases without any effect, chance makes a verdict of at most one in twenty', () => {
  const random = new Random('no effect');
  const verdicts = Array.from({ length: 1_000 }, () =>
    readBack(
      input((date) => {
        // Weekends are quieter, but both periods hold the same number of them. A weekday of 100
        // clicks spreads by about 22, the root of 500.
        const mean = new Date(date).getUTCDay() % 6 === 0 ? 60 : 100;
        // Five times as much variance as independent clicks would have.
        return Math.max(0, Math.round(mean + Math.sqrt(5 * mean) * random.normal()));
      }),
    ),
  );
  const tests = verdicts.flatMap(({ metricTests }) =>
    metricTests.filter(({ metric }) => metric === 'clicks'),
  );
  // Counts p-values and not verdicts, as a change can pass the test and still be too small for a
  // verdict.
  const passed = tests.filter(({ p_value, alpha }) => p_value! <= alpha).length;
  // A test that hardly ever passes would keep below 50 too, but be of no use; this bound catches
  // it.
  expect(passed).toBeGreaterThan(5);
  expect(passed).toBeLessThan(50);
});

test('a week tells half as many clicks again, as the weeks before it tell how much days vary', () => {
  const random = new Random('gains');
  // Shifts the mean itself by some 13% from day to day, on top of the chance in the count.
  const clicksOf = (mean: number) => random.count(mean * Math.exp(0.13 * random.normal()));
  const verdicts = Array.from({ length: 300 }, () => {
    const answer = input((_, isAfter) => clicksOf(isAfter ? 30 : 20), { final: 7 });
    // The other pages stay at 40 on the same dates, so nothing but the release explains the gain.
    const otherPages = () => answer.days.map(({ date }) => ({ date, clicks: clicksOf(40) }));
    return readBack({ ...answer, untouched: { ...NOTHING_ELSE, otherPages } }).verdict;
  });
  // More than 230 of 300, so about three in four real gains must be found after a single week.
  expect(verdicts.filter((verdict) => verdict === 'worked').length).toBeGreaterThan(230);
});
