import { expect, test } from 'vitest';
import type { CompetitorHistory } from '#shared/competitors/competitor-history.ts';
import type { Rival, RivalAnswer, RivalPage, RivalRank } from '#shared/competitors/rival-monitor.ts';
import { foldFirstChecks, matchingPage, nextCheck, summary } from './monitor-rules.ts';

const [EARLIER, NOW] = ['2026-12-01T00:00:00Z', '2026-12-08T00:00:00Z'];
const page: RivalPage = {
  ...{ row: 1, state: 'changed', fields: ['title'], htmlChanged: true, lastStatus: 200 },
  ...{ lastCheckedAt: NOW, previousAt: EARLIER, currentAt: NOW },
};
const rank: RivalRank = {
  ...{ previousAt: EARLIER, currentAt: NOW, sample: 1, kind: 'serp_google' },
  ...{ previous: 5, current: 2 },
};
const first: RivalRank = { ...rank, previousAt: null, previous: null };
const answer: RivalAnswer = {
  ...{ previousAt: null, currentAt: NOW, sample: 1, engine: 'chatgpt', source: 'manual' },
  ...{ previous: null, current: { cited: 1, samples: 1 }, comparable: false },
};
const rival = (part: Partial<Rival>): Rival => ({
  ...{ domain: 'rival.example', latestAt: NOW, stale: false, changes: 0, omitted: 0 },
  ...{ pages: [], ranks: [], answers: [], ...part },
});

test.each<[string, Partial<Rival>, said: string, next: RegExp | null]>([
  ['stale', { stale: true, changes: 1, pages: [page] }, '1 change', /^Wait for a fresh check/],
  ['an edit and a move', { changes: 2, pages: [page], ranks: [rank] }, '2 changes', /^Rankings show/],
  ['an edit', { changes: 1, pages: [page], ranks: [first] }, '1 change', /^Compare the edited/],
  ['a move', { changes: 1, ranks: [rank] }, '1 change', /holds its position/],
  ['one answer', { answers: [answer] }, 'Awaiting comparison', /^Repeat the same prompt/],
  ['one check', { ranks: [first] }, 'Awaiting comparison', /^Wait for two/],
  ['the same position', { ranks: [{ ...rank, current: 5 }] }, 'No change found', null],
])('a rival with %s', (_what, part, said, next) => {
  expect(summary(rival(part))).toBe(said);
  if (next) expect(nextCheck(rival(part))).toMatch(next);
  else expect(nextCheck(rival(part))).toBeNull();
});

test('first checks of searches are folded only beside other evidence', () => {
  const ranks = [first, first, first];
  expect(foldFirstChecks(rival({ ranks, answers: [answer] }))).toEqual({ shown: [], folded: ranks });
  expect(foldFirstChecks(rival({ ranks }))).toEqual({ shown: ranks, folded: [] });
});

test('a row shows the details of its page only while both reports agree on it', () => {
  const snapshot = { title: null, h1: null, canonical: null, wordCount: null };
  const found = {
    ...{ url: 'https://www.rival.example/', domain: 'www.Rival.example.', path: '/', variant: null },
    ...{ state: 'changed', fields: [], htmlChanged: true, failedChecks: 0, lastStatus: 200 },
    ...{ rankings: [], omittedRankings: 0, lastCheckedAt: NOW },
    before: { ...snapshot, observedAt: EARLIER },
    after: { ...snapshot, observedAt: NOW },
  } as const;
  const history = (part: object) => ({ pages: [{ ...found, ...part }] }) as unknown as CompetitorHistory;
  expect(matchingPage(history({}), 'rival.example', page)).toMatchObject({ path: '/' });
  for (const other of [{ state: 'review' }, { domain: 'else.example' }, { before: null }]) {
    expect(matchingPage(history(other), 'rival.example', page)).toBeNull();
  }
});
