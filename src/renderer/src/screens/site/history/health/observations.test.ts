import { expect, test } from 'vitest';
import type { HistoryPeriod } from '#shared/history/site-history.ts';
import { barHeight, firstShownDay, observations, reading, timelineMark } from './observations.ts';

const DATES = ['2026-12-01', '2026-12-02', '2026-12-03', '2026-12-04'];

function period(dailyAi: object[], events: [date: string, kind: string][] = []): HistoryPeriod {
  const answer = {
    date: '2026-12-02',
    samples: 0,
    mentions: null,
    mentionsAssessed: 0,
    citations: null,
    citationsAssessed: 0,
  };
  return {
    daily: DATES.map((date, index) => ({ date, clicks: [3, 0, null, 1][index] })),
    signals: {
      dailyAi: dailyAi.map((row) => ({ ...answer, ...row })),
      events: events.map(([date, kind]) => ({ date, kind, label: `${kind} on ${date}` })),
    },
  } as never;
}

test.each([
  ['nothing looked through', [{ samples: 2, mentions: 0, mentionsAssessed: 0 }], null, 'gap'],
  ['cached answers alone', [{ cached: 3, mentions: 1, mentionsAssessed: 1 }], null, 'gap'],
  ['no mention', [{ samples: 2, mentions: 0, mentionsAssessed: 2 }], 0, 'zero'],
  [
    'two engines',
    [
      { samples: 3, mentions: 2, mentionsAssessed: 3 },
      { samples: 2, mentions: 0, mentionsAssessed: 2 },
    ],
    2,
    'reading',
  ],
])('%s is a day of its own kind', (_, answers, value, mark) => {
  const day = observations(period(answers))[1]!;
  expect(day.values.mentions).toBe(value);
  expect(timelineMark('mentions', day.values.mentions)).toBe(mark);
});

test('a day is told with what was recorded on it, and the first shown is the last with any', () => {
  const days = observations(
    period(
      [{ samples: 5, mentions: 2, mentionsAssessed: 5 }],
      [
        ['2026-12-02', 'release'],
        ['2026-12-02', 'health'],
        ['2026-12-02', 'crawl'],
        ['2026-12-03', 'ai'],
      ],
    ),
  );
  expect(days[1]!.values).toEqual({
    clicks: 0,
    health: 2,
    rank: null,
    mentions: 2,
    citations: null,
    changes: 1,
  });
  expect(reading(days[1]!)).toBe(
    '2 Dec 2026. 0 Google clicks. Mentions 2 of 5. Citations unassessed. health on 2026-12-02. crawl on 2026-12-02. release on 2026-12-02',
  );
  expect(reading(days[2]!)).toMatch(/No Google figures/);
  expect(firstShownDay(days)).toBe(1);
  expect(firstShownDay(observations(period([])))).toBe(3);
});

test('one click among hundreds is still seen', () => {
  expect([barHeight(1, 400), barHeight(200, 400)]).toEqual([12, 50]);
});
