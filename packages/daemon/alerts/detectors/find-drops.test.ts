/*
 * Feeds findDrops with made-up daily figures and checks what it reports. The first table checks
 * how much is left of the usual figure, at a first look or with a drop already known. The second
 * has sites with few clicks or none, where impressions have to tell. The third leaves out days, to
 * keep a drop that is over apart from one that can't be judged.
 */
import { expect, test } from 'vitest';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { DAYS_COMPARED, type Drops, findDrops } from './find-drops.ts';

/**
 * Its 3 days make findDrops look at three days again and, if these are fine, at a week. With 14 it
 * would keep to the fortnight.
 */
const KNOWN: Drops = { days: 3, drops: [{ metric: 'clicks', latest: 30, usual: 90 }] };

/** What a site that usually has some 30 clicks a day gets on each, and how much of the usual is left of what dropped. */
const SITES: Record<
  string,
  [last: string, clicks: (date: string) => number, known: Drops | null, left: number[]]
> = {
  'lost two thirds': ['2026-09-10', (date) => (date > '2026-09-07' ? 10 : 30), null, [1 / 3]],
  'lost half of a dozen a day': ['2026-09-10', (date) => (date > '2026-08-27' ? 6 : 12), null, [0.5]],
  'lost them five months ago': ['2026-09-10', (date) => (date > '2026-04-07' ? 10 : 30), KNOWN, [1 / 3]],
  'has them back since three days': ['2026-09-10', lostUntil('2026-09-07'), KNOWN, [0.62]],
  'has them back since a week': ['2026-09-10', lostUntil('2026-09-03'), KNOWN, []],
  'ends its first busy summer': ['2026-03-04', (date) => (isSummer(date) ? 75 : 30), null, []],
  'had an alert as it ended': ['2026-03-04', (date) => (isSummer(date) ? 75 : 30), KNOWN, []],
  'is quiet each Christmas': ['2026-12-30', (date) => (isChristmas(date) ? 10 : 30), null, []],
  'is gone at Christmas': [
    '2026-12-30',
    (date) => (date > '2026-12-26' ? 0 : isChristmas(date) ? 10 : 30),
    null,
    [0],
  ],
  'is new, and quiet at Christmas': [
    '2026-12-30',
    (date) => (date < '2026-08-01' ? Number.NaN : isChristmas(date) ? 10 : 30),
    null,
    [],
  ],
  'was launched ten weeks ago, and is gone': [
    '2026-09-10',
    (date) => (date > '2026-07-01' && date <= '2026-09-07' ? 60 : 0),
    null,
    [0],
  ],
  'was launched ten weeks ago, and has a click each Sunday': [
    '2026-09-10',
    (date) => Number(date > '2026-07-01' && new Date(date).getUTCDay() === 0),
    null,
    [],
  ],
  'has its one season, and lost it': [
    '2026-08-10',
    (date) => (date > '2026-08-05' ? 3 : wintry(date)),
    null,
    [0.1],
  ],
  'is in its one season': ['2026-08-10', wintry, null, []],
  'ends its one season, as the year before': ['2026-10-20', wintry, null, []],
  'ends its one season, which is most of the year': [
    '2026-10-20',
    (date) => (isSummer(date) ? 0 : 30),
    null,
    [],
  ],
};

test.each(Object.entries(SITES))('a site that %s', (_name, [last, clicksOn, known, left]) => {
  const dates = datesBetween(addDays(last, -DAYS_COMPARED), last).filter(
    (date) => !Number.isNaN(clicksOn(date)),
  );
  // Impressions are 0 before the first click and 400 a day from then on, so findDrops skips the
  // days before the launch, and only clicks can have dropped.
  const launch = dates.find((date) => clicksOn(date) > 0)!;
  const days = dates.map((date) => ({
    date,
    clicks: clicksOn(date),
    impressions: date < launch ? 0 : 400,
    position: 5,
  }));
  const found = findDrops(days, last, known);
  // An empty list needs a judgement without drops: null would fail. Shares may be off by less than
  // 0.05. The site that lost two thirds has 3 × 10 = 30 clicks of 90.
  expect(found?.drops.map(({ latest, usual }) => latest / usual)).toEqual(
    left.map((share) => expect.closeTo(share, 1)),
  );
});

test.each([
  ['is hardly ever clicked, and vanishes', (at: number) => (at % 4 === 0 ? 1 : 0), [30, 0], [420]],
  [
    'was clicked a little lately, and vanishes',
    (at: number) => Number(at > 410 && at % 9 === 0),
    [30, 0],
    [420],
  ],
  ['was never clicked, and vanishes', () => 0, [30, 0], [420]],
  ['was shown twice a day, and vanishes', () => 0, [2, 0], [28]],
  ['was never clicked, and is read by programs no more', () => 0, [30, 3], []],
] as const)('a site that %s', (_name, clicksOn, [before, since], usual) => {
  const days = datesBetween('2025-06-01', '2026-09-10').map((date, at) => {
    const isGone = date > '2026-08-27';
    return { date, clicks: isGone ? 0 : clicksOn(at), impressions: isGone ? since : before, position: 5 };
  });
  const found = findDrops(days, '2026-09-10', null)!;
  // 30 impressions a day make 420 in a fortnight. The 3 a day left in the last case make 42, more
  // than the fiftieth that counts as ceased, and clicks that were 0 before can't be low.
  expect(found.drops.map((drop) => drop.usual)).toEqual(usual);
  // The next look at the same days finds what this one did.
  expect(findDrops(days, '2026-09-10', found)).toEqual(found);
});

test.each([
  ['is still low, but for a day that is missing', '2026-09-10', ['2026-09-05'], null],
  ['is back, though days are missing from the weeks before', '2026-08-01', ['2026-08-20', '2026-08-06'], []],
])('a site that lost half and %s', (_name, lowUntil, missing, left) => {
  const last = '2026-09-10';
  const days = datesBetween(addDays(last, -DAYS_COMPARED), last)
    .filter((date) => !missing.includes(date))
    .map((date) => {
      const clicks = date > '2026-05-01' && date <= lowUntil ? 6 : 12;
      return { date, clicks, impressions: 400, position: 5 };
    });
  const known: Drops = { days: 14, drops: [{ metric: 'clicks', latest: 84, usual: 168 }] };
  // Null says that a missing day hides whether the drop is over, an empty list that it is.
  expect(findDrops(days, last, known)?.drops ?? null).toEqual(left);
});

/**
 * With 2026-09-07 the latest three days are back at 90, but the week has 4 × 10 + 3 × 30 = 130 of
 * 210 clicks, the 0.62 expected above. With 2026-09-03 the whole week is back.
 */
function lostUntil(last: string): (date: string) => number {
  return (date) => (date > '2026-08-01' && date <= last ? 10 : 30);
}

/** Searched for from June to September alone. */
function wintry(date: string): number {
  return date.slice(5) >= '06-01' && date.slice(5) <= '09-30' ? 30 : 0;
}

/**
 * The year is part of the comparison, so that the same months a year before keep their ordinary
 * figures.
 */
function isSummer(date: string): boolean {
  return date >= '2025-12-01' && date < '2026-03-01';
}

function isChristmas(date: string): boolean {
  return date.slice(5) >= '12-24' || date.slice(5) <= '01-02';
}
