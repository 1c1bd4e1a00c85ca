/*
 * Checks how pages, ranks and answers are tallied as checked, compared and changed. Each case
 * fills one list of an otherwise empty rival.
 */
import { expect, test } from 'vitest';
import {
  type Rival,
  type RivalAnswer,
  type RivalPage,
  type RivalRank,
  rivalChanges,
} from './rival-monitor.ts';

const [EARLIER, NOW] = ['2026-12-01T00:00:00Z', '2026-12-08T00:00:00Z'];
const rank: RivalRank = {
  ...{ previousAt: EARLIER, currentAt: NOW, sample: 1, kind: 'serp_google' },
  ...{ previous: 4, current: 4 },
};
/**
 * Without `currentAt` the row is dated by `lastCheckedAt`, so it still counts as checked.
 */
const page: RivalPage = {
  ...{ row: 1, state: 'unavailable', fields: [], htmlChanged: null },
  ...{ lastStatus: 0, lastCheckedAt: NOW, previousAt: null, currentAt: null },
};
/**
 * One of 2 and two of 4 are the same rate: 2 × 2 − 1 × 4 = 0.
 */
const answer: RivalAnswer = {
  ...{ previousAt: EARLIER, currentAt: NOW, sample: 1, engine: 'chatgpt', source: 'manual' },
  ...{ previous: { cited: 1, samples: 2 }, current: { cited: 2, samples: 4 }, comparable: true },
};

// The time "soon" parses to NaN, which fails even open bounds.
test.each<[string, Partial<Rival>, counts: number[], from?: string | undefined, through?: string]>([
  ['a page that no visit reached', { pages: [page] }, [1, 0, 0]],
  ['the same position', { ranks: [rank] }, [1, 1, 0]],
  ['a position that got lost', { ranks: [{ ...rank, current: null }] }, [1, 0, 0]],
  ['the same rate of other samples', { answers: [answer] }, [1, 1, 0]],
  ['other settings', { answers: [{ ...answer, comparable: false }] }, [1, 0, 0]],
  ['on the last moment', { ranks: [{ ...rank, current: 2 }] }, [1, 1, 1], EARLIER, NOW],
  ['too late', { ranks: [rank] }, [0, 0, 0], undefined, EARLIER],
  ['at no known time', { ranks: [{ ...rank, currentAt: 'soon' }] }, [0, 0, 0]],
])('%s', (_what, rows, counts, from, through) => {
  const rival = { pages: [], ranks: [], answers: [], ...rows };
  // Relies on the order of the result's keys: checked, compared, changed.
  expect(Object.values(rivalChanges(rival, from, through))).toEqual(counts);
});
