/*
 * Covers what visibility.list and site.aiVisibility tell about a site, from rows and spend records
 * that the tests write into the stores themselves. In the first test these have to fit together by
 * batch id: the intent holds what was asked and paid, and the observations hold the answers. Both
 * tests read again after adding more, so their steps can't change places.
 */
import { expect, test } from 'vitest';
import { markIntentDispatched, recordDispatchIntent } from '#engine/storage/spend/dispatch-intents.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { citationHistory } from '#shared/visibility/citation-history.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { BoughtBatch } from './bought-batches.ts';

test('bought answers are summed up from the latest batch, and compared by what their requests say of it', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, dfs } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const asked = { siteUid, engine: 'chatgpt', source: 'dfs_llm_scraper', prompt: 'Who?' } as const;
  const read = () => world.call('visibility.list', { siteUid });
  // A site with no answers gets empty lists and an unproven cost, not an error.
  expect(await read()).toMatchObject({ summaries: [], samples: [], costProof: { verified: false } });

  // Two batches of the same question a week apart. The second has one yes, one no and one not
  // assessed, so that its rate differs from its number of runs.
  for (const [batchId, day, mentions] of [
    ['a', '01', [true, true, true]],
    ['b', '08', [true, false, null]],
  ] as const) {
    // Both batches have the same language and search setting, which leaves them comparable, and
    // just the first is marked as a run that proves the cost.
    const context: BoughtBatch = {
      ...{ batchId, promptCount: 1, expected: 3, total: 3, cacheHits: 0 },
      ...{ languageCode: 'en', forceWebSearch: true, isCostProofRun: batchId === 'a' },
    };
    const entries = [1, 2, 3].map((sampleIndex) => ({
      cacheKey: batchId,
      sampleIndex,
      estimatedMicros: 5000,
    }));
    // The intent comes before its outcome: it is recorded with the estimate, three times 5000, and
    // then marked with what was really paid.
    recordDispatchIntent(dfs, {
      action: 'llm_visibility',
      intent: {
        ...{ intentId: batchId, siteUid, endpoint: 'live', estimatedMicros: 15_000, entries },
        ...{ namespace: 'llm_chatgpt', mode: 'live' },
      },
      context,
      entryContexts: [null, null, null],
    });
    // One of the three was turned down, and cost nothing.
    const entryOutcomes = ['fetched', 'fetched', 'rejected'] as const;
    markIntentDispatched(dfs, batchId, { actualMicros: 8001, entryOutcomes: [...entryOutcomes] });
    // "Often" stands twice within one answer, to show that a name counts once for each answer and
    // not each time it occurs.
    for (const [index, mentioned] of mentions.entries()) {
      insertVisibilityObservation(workspace, {
        ...{ ...asked, batchId, mentioned, cited: mentioned, sampleIndex: index + 1, locationCode: 2036 },
        competitors: index === 0 ? ['Rare'] : ['Often', 'Often'],
        observedAt: `2026-12-${day}T00:00:00Z`,
      });
    }
  }
  // Copied by hand an hour after batch b, with no verdict on mentions. It is the newest answer,
  // but from another source, so it gets a summary of its own and doesn't displace batch b.
  insertVisibilityObservation(workspace, {
    ...asked,
    source: 'manual',
    batchId: 'm',
    observedAt: '2026-12-08T01:00:00Z',
  });

  const { summaries, samples, costProof } = await read();
  // Batch a is missing because b is later in the same engine, source and place. For b the rate is
  // 1 of the 2 assessed, hence 0.5 and not a third. "Often" comes from the second and third
  // answers, "Rare" from the first.
  expect(summaries).toMatchObject([
    { batchId: 'm', totalRuns: 1, mentionRate: null, confidenceLabel: '1 not assessed' },
    {
      ...{ batchId: 'b', totalRuns: 3, mentionedCount: 1, mentionRate: 0.5 },
      confidenceLabel: '1/2 runs · 1 not assessed',
      topCompetitors: [
        { entity: 'Often', count: 2 },
        { entity: 'Rare', count: 1 },
      ],
    },
  ]);
  // Also where the list ends within the batch.
  const short = await world.call('visibility.list', { siteUid, limit: 2 });
  // The two newest samples are the manual one and a single answer of batch b, yet b's summary must
  // still count three runs.
  expect(short.samples).toHaveLength(2);
  expect(short.summaries).toEqual(summaries);
  // The history does reach back to batch a: three of three cited before, and one of two now with
  // one unknown.
  expect(citationHistory(siteUid, samples)[0]).toMatchObject({
    state: 'compared',
    previous: { citations: { count: 3, assessed: 3 } },
    current: { citations: { count: 1, assessed: 2, unknown: 1 } },
  });
  // The marked batch paid 8001 for two fetched answers. The rejected one doesn't count, and 4000.5
  // for each is rounded up to 4001.
  expect(costProof).toMatchObject({
    verified: true,
    sampleCount: 2,
    observedUnitMicros: 4001,
    engines: ['chatgpt'],
  });

  const entries = [1, 2].map((sampleIndex) => ({ cacheKey: 'c', sampleIndex, estimatedMicros: 5000 }));
  const question = { prompt: 'Where?', engine: 'chatgpt', locationCode: 2036 };
  // This question has no stored answer from which to read its prompt, so the entry contexts have
  // to carry prompt, engine and place.
  recordDispatchIntent(dfs, {
    action: 'llm_visibility',
    intent: {
      ...{ intentId: 'c', siteUid, endpoint: 'queued', estimatedMicros: 10_000, entries },
      ...{ namespace: 'llm_chatgpt', mode: 'queued' },
    },
    context: { batchId: 'c' },
    entryContexts: [question, question],
  });
  // Submitted means sent but not yet answered. The question then leads the summaries with no runs,
  // and those of the batches that arrived stay as they were.
  markIntentDispatched(dfs, 'c', { actualMicros: 10_000, entryOutcomes: ['submitted', 'submitted'] });
  const awaited = { ...question, batchId: 'c', totalRuns: 0, confidenceLabel: null };
  expect((await read()).summaries).toMatchObject([awaited, ...summaries]);
});

test('crawlers are unknown until robots.txt was read, and an unread AI Overview is no missing link', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const read = () => world.call('site.aiVisibility', { siteUid });
  // Before any check the count of overviews is null, since 0 would say that searches were looked
  // at and had none.
  expect(await read()).toMatchObject({ robotsObservedAt: null, crawlers: [], aioPresentCount: null });

  const fetchedAt = '2026-12-08T00:00:00Z';
  // The rule has a comment behind it, which must not turn up in the rule that is reported, and an
  // exception for one folder that matters at the end.
  addSiteFetch(workspace, {
    ...{ siteUid, target: 'robots', url: 'https://own.example/robots.txt', fetchedAt, httpStatus: 200 },
    body: 'User-agent: GPTBot\nDisallow: / # none of this\nAllow: /perth/',
  });
  const search = (queryText: string, day: string, aioPresent: boolean | null, aioCited: boolean | null) =>
    ({ siteUid, kind: 'serp_google', queryText, observedDate: day, aioPresent, aioCited }) as const;
  // The older check of "plumber" was cited and the newer one is unread. If the old one still
  // counted, aioCitedCount would be 1.
  insertRankObservations(workspace, [
    search('plumber', '2026-12-01', true, true),
    search('plumber', '2026-12-08', true, null),
    search('drains', '2026-12-07', true, false),
    search('gas', '2026-12-06', null, null),
  ]);
  const found = await read();
  // "gas" was never checked for an overview, which leaves two. Of these "drains" is assessed and
  // not cited, and "plumber" is the unknown one.
  expect(found).toMatchObject({
    ...{ aioCheckedCount: 2, aioPresentCount: 2, aioCitedCount: 0, aioCitationUnknownCount: 1 },
    bing: { siteUrl: null, indexedPages: null },
  });
  expect(found.serpObservations.map(({ query_text }) => query_text)).toEqual(['plumber', 'drains', 'gas']);
  const gptBot = { bot: 'GPTBot', allowed: false, rule: 'Disallow: /' };
  expect(found.crawlers).toContainEqual(gptBot);
  // No group in the file speaks of this crawler, so it is let in and there is no rule to show.
  expect(found.crawlers).toContainEqual({ bot: 'CCBot', allowed: true, rule: null });

  // A site that begins in a folder has its home page there.
  await world.call('sites.update', { siteUid, url: 'https://own.example/perth/' });
  // Both rules match the new home page, and the longer path decides, so the same robots.txt now
  // lets the crawler in.
  expect((await read()).crawlers).toContainEqual({ ...gptBot, allowed: true, rule: 'Allow: /perth/' });
});
