import { expect, test } from 'vitest';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertMetricObservation } from '#engine/storage/workspace/metric-observations.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { historySignals } from './history-signals.ts';

const WEEK = { startDate: '2026-11-28', endDate: '2026-12-04' };

function siteInSydney() {
  const store = workspaceStore();
  const siteUid = siteIn(store, { time_zone: 'Australia/Sydney' });
  return { store, siteUid, signals: () => historySignals(store, getSite(store, siteUid)!, WEEK) };
}

test('only answers that were asked for anew and judged count, by the day it was on the site', () => {
  const { store, siteUid, signals } = siteInSydney();
  const answer = (observedAt: string, more: object) =>
    insertVisibilityObservation(store, {
      siteUid,
      batchId: 'b',
      engine: 'chatgpt',
      source: 'dfs_llm_scraper',
      prompt: 'Who mends taps?',
      locationCode: 2036,
      observedAt,
      ...more,
    });
  const source = 'https://www.taps.example/a';
  // Already 28 November in Sydney.
  answer('2026-11-27T14:00:00Z', { taskId: 'a', mentioned: true, cited: true, citations: [source] });
  answer('2026-12-02T00:00:00Z', { taskId: 'a', mentioned: true, cited: true, citations: [source] });
  answer('2026-12-03T00:00:00Z', { taskId: 'b', mentioned: null, cited: false, locationCode: null });
  answer('2026-12-03T00:00:00Z', {
    taskId: 'c',
    mentioned: false,
    cited: false,
    citations: ['taps.example'],
  });
  answer('2026-12-04T13:00:00Z', { taskId: 'd', mentioned: true });

  const { ai, dailyAi, events } = signals();
  expect(ai).toEqual([
    {
      engine: 'chatgpt',
      source: 'dfs_llm_scraper',
      latestDate: '2026-12-03',
      samples: 3,
      mentions: 1,
      mentionsAssessed: 2,
      citations: 1,
      citationsAssessed: 2,
      sourceDomains: 1,
      cached: 1,
      unverified: 1,
    },
  ]);
  expect(dailyAi.map(({ date, samples, mentions }) => [date, samples, mentions])).toEqual([
    ['2026-11-28', 1, 1],
    ['2026-12-02', 0, null],
    ['2026-12-03', 2, 0],
  ]);
  expect(events.map(({ date, label }) => `${date} ${label}`)).toEqual([
    '2026-12-03 2 AI answers sampled',
    '2026-11-28 1 AI answer sampled',
  ]);
});

test('checks of the site have the day it was in UTC, and each day tells of them once', () => {
  const { store, siteUid, signals } = siteInSydney();
  const snapshot = (startedAt: string, summary: object, indexable?: number) => {
    const { id: runId } = startCollectionRun(store, { siteUid, runKind: 'daily_free', startedAt });
    finishCollectionRun(store, runId, { status: 'ok', summary });
    if (indexable === undefined) return;
    const figure = { siteUid, observedDate: '2026-12-05', runId };
    upsertMetricObservation(store, {
      ...figure,
      source: 'site',
      metricKey: 'home_page_indexable',
      valueNum: indexable,
    });
    upsertMetricObservation(store, {
      ...figure,
      source: 'psi',
      metricKey: 'mobile_lcp_ms',
      valueNum: 2400,
      provenance: { source: 'lab' },
    });
  };
  snapshot('2026-12-03T19:00:00Z', { httpStatus: null });
  snapshot('2026-12-04T10:00:00Z', { httpStatus: 200 });
  // A morning in Sydney, where it is the next day.
  snapshot('2026-12-04T19:00:00Z', { httpStatus: 503 }, 0);
  snapshot('2026-12-04T20:00:00Z', { httpStatus: null, interrupted_reason: 'offline' });
  snapshot('2026-12-05T19:00:00Z', { httpStatus: 200 });
  const page = (path: string, observedAt: string, title: string) =>
    recordPageContentHash(store, {
      siteUid,
      pageUrl: `https://a.example${path}`,
      observedAt,
      httpStatus: 200,
      rawHtmlSha256: observedAt,
      title,
    });
  for (const path of ['/a', '/b', '/c']) {
    page(path, '2026-11-01T00:00:00Z', 'Old');
    page(path, '2026-12-03T20:00:00Z', path === '/c' ? 'Old' : 'New');
  }
  createRelease(store, { siteUid, releaseDate: '2026-12-04', label: 'New menu' });
  createRelease(store, { siteUid, releaseDate: '2026-12-03T08:00', label: 'Without a real day' });
  createRelease(store, {
    siteUid,
    releaseDate: '2026-12-03',
    label: 'Only merged',
    detectionSource: 'pr_merge',
  });
  const rank = { siteUid, observedDate: '2026-12-01', kind: 'serp_google' as const, queryText: 'tap' };
  insertRankObservations(store, [{ ...rank, rankPos: 4, aioPresent: true }, rank]);

  const { health, events, rankings } = signals();
  expect(health).toEqual({
    homeStatus: { date: '2026-12-04', value: 503 },
    indexable: { date: '2026-12-04', value: false },
    mobileLcpMs: { date: '2026-12-04', value: 2400, source: 'lab' },
    bingIndexed: null,
  });
  expect(events.map(({ date, kind, label }) => `${date} ${kind}: ${label}`)).toEqual([
    '2026-12-04 release: New menu',
    '2026-12-04 page_change: /a and 1 other page',
    '2026-12-04 health: The home page answered with HTTP 503',
    '2026-12-03 health: The home page gave no answer',
    '2026-12-03 crawl: 3 pages crawled',
    '2026-12-01 rank: 2 ranking checks',
  ]);
  expect(rankings).toMatchObject([
    { checks: 2, ranked: 1, bestPosition: 4, aioChecked: 1, aioPresent: 1, aioCited: null, aioAssessed: 0 },
  ]);
});
