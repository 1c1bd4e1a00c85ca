/*
 * Writes checks of a rival straight into the stores of a test world, then asks for
 * 'site.rivalMonitor' and matches its answer. The table of cases settles when two batches of AI
 * answers to one prompt may be compared. The two tests after it look at the limit of six rows for
 * each kind, at which rows are listed first, and at how the rows left out are still counted. Each
 * test starts a world of its own, so no rows carry over.
 */
import { expect, test } from 'vitest';
import { recordDispatchIntent } from '#engine/storage/spend/dispatch-intents.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { addDays } from '#shared/calendar-day.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { BoughtBatch } from '../../visibility/bought-batches.ts';

const RIVAL = 'https://www.rival.example/';

// In before and after, each entry is one answer: true cites the rival, false cites nothing, null
// was not assessed. The last member changes what is known of the later batch only.
test.each<
  [
    string,
    before: (boolean | null)[],
    after: (boolean | null)[],
    place: number | null,
    told: object,
    latest?: Partial<BoughtBatch>,
  ]
>([
  [
    'cited more often',
    [true, false],
    [true, true],
    2036,
    { comparable: true, previous: { cited: 1, samples: 2 }, current: { cited: 2, samples: 2 } },
  ],
  ['an answer that nobody assessed', [true, null], [true, true], 2036, { comparable: false }],
  ['more answers than before', [true], [true, true], 2036, { comparable: false }],
  ['asked from nowhere in particular', [true, false], [true, true], null, { comparable: false }],
  ['one that never came', [true, false], [true, true], 2036, { comparable: false }, { expected: 3 }],
  [
    'another question’s that never came',
    [true, false],
    [true, true],
    2036,
    { comparable: false },
    { total: 4 },
  ],
  ['one that was bought before', [true, false], [true, true], 2036, { comparable: false }, { cacheHits: 1 }],
  ['asked another way', [true, false], [true, true], 2036, { comparable: false }, { forceWebSearch: false }],
])('AI answers of two batches: %s', async (_what, before, after, locationCode, told, latest) => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, dfs } = world.service.context.stores;
  const siteUid = siteIn(workspace, { url: 'https://own.example/' });
  // Only the rival may come out of this list. Its position 'left' is no whole number, so its place
  // is read from rank_absolute as 2. The subdomain of the site is its own, and null and 'x' are no
  // objects.
  insertRankObservations(workspace, [
    {
      ...{ siteUid, observedDate: '2026-12-01', observedAt: '2026-12-01T00:00:00Z', kind: 'serp_bing' },
      queryText: 'plumber',
      top3Competitors: [
        { domain: 'rival.example', position: 'left', rank_absolute: 2 },
        { domain: 'book.own.example' },
        ...[null, 'x'],
      ],
    },
  ]);
  // Batch b is observed a day after batch a, which makes it the current one and a the previous
  // one.
  for (const [batchId, answers] of Object.entries({ a: before, b: after })) {
    const context: BoughtBatch = {
      ...{ batchId, promptCount: 1, expected: answers.length, total: answers.length, cacheHits: 0 },
      ...{ languageCode: 'en', forceWebSearch: true, isCostProofRun: false },
      ...(batchId === 'b' && latest),
    };
    // The observations below don't say how many answers were expected or how they were asked. That
    // stands in this intent, under the id of the batch, so the overrides of a case work through
    // it.
    recordDispatchIntent(dfs, {
      ...{ action: 'llm_visibility', context, entryContexts: [] },
      intent: {
        ...{ intentId: batchId, siteUid, endpoint: 'task_post', estimatedMicros: 0, entries: [] },
        ...{ namespace: 'llm_chatgpt', mode: 'queued' },
      },
    });
    for (const [index, isNamed] of answers.entries()) {
      // The two spellings of the prompt have to become one, or there would be no previous batch. A
      // cited of false still counts as assessed: only null excludes an answer, and the domains are
      // taken from citations.
      insertVisibilityObservation(workspace, {
        ...{ siteUid, batchId, locationCode, sampleIndex: index + 1 },
        prompt: batchId === 'a' ? 'Who?' : 'who? ',
        engine: 'chatgpt',
        source: 'dfs_llm_scraper',
        mentioned: false,
        cited: isNamed === null ? null : false,
        citations: isNamed ? [RIVAL, 'https://else.example/'] : [],
        observedAt: `2026-12-0${batchId === 'a' ? 2 : 3}T00:00:00Z`,
      });
    }
  }
  const { rivals, coverage } = await world.call('site.rivalMonitor', { siteUid });
  // The domain else.example is cited too but isn't expected, since an answer alone makes nobody a
  // rival. The rank was checked once and can't add to the changes.
  expect(rivals).toMatchObject([
    {
      domain: 'rival.example',
      changes: 'previous' in told ? 1 : 0,
      ranks: [{ previousAt: null, current: 2 }],
      answers: [told],
    },
  ]);
  // Only null entries count as excluded. The case with a cache hit expects 0 here, although its
  // batches can't be compared.
  expect(coverage.excludedAnswers).toBe([...before, ...after].filter((each) => each === null).length);
});

test('a rival with many pages has a few listed, the changed ones first, and all of them counted', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const days = ['2026-11-01', '2026-11-08'];
  // Pages 58 to 69 get another title in the second round, which makes 12 changes among 70 pages.
  for (const [index, day] of days.entries()) {
    for (let page = 0; page < 70; page += 1) {
      recordPageContentHash(workspace, {
        ...{ siteUid, subject: 'competitor', httpStatus: 200, rawHtmlSha256: 'a' },
        pageUrl: `${RIVAL}${String(page).padStart(2, '0')}`,
        // The last ten were left out of the latest round.
        observedAt: page < 60 ? `${day}T12:00:00Z` : `${addDays(day, -1)}T12:00:00Z`,
        title: page >= 58 ? `Title ${index}` : 'Title',
      });
    }
  }
  // The latest visit is then 41.5 days old, well past the 14 days after which a rival is stale.
  world.clock.set('2026-12-20T00:00:00Z');
  const history = await world.call('site.competitorHistory', { siteUid });
  expect([history.total, history.pages.length]).toEqual([70, 60]);
  const { rivals } = await world.call('site.rivalMonitor', { siteUid });
  // Six of the 70 pages are listed, which leaves 64. The 12 changes are counted before the list is
  // cut.
  expect(rivals).toMatchObject([{ changes: 12, omitted: 64, stale: true }]);
  const { pages } = rivals[0]!;
  expect(pages.map(({ row }) => row)).toEqual([1, 2, 3, 4, 5, 6]);
  expect(history.pages[0]).toMatchObject({ path: '/58', state: 'changed' });
});

test('a rival that kept its place is told as compared, however many searches were checked for the first time', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const check = (queryText: string, day: string) => ({
    ...{
      siteUid,
      queryText,
      observedDate: day,
      observedAt: `${day}T00:00:00Z`,
      kind: 'serp_google' as const,
    },
    top3Competitors: [{ url: RIVAL, position: 2 }],
  });
  // One search has two checks with the same place, and six have a single check. That is seven rows
  // for six places, so one must be omitted.
  insertRankObservations(workspace, [
    ...['2026-11-24', '2026-12-01'].map((day) => check('plumber', day)),
    ...Array.from({ length: 6 }, (_, at) => check(`new ${at}`, '2026-12-01')),
  ]);
  const { rivals } = await world.call('site.rivalMonitor', { siteUid });
  expect(rivals).toMatchObject([{ changes: 0, omitted: 1 }]);
  // The search with two checks leads because it could be compared, though it didn't change.
  expect(rivals[0]!.ranks[0]).toMatchObject({ previous: 2, current: 2 });
});
