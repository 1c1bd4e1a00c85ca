import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  finishCollectionRun,
  getCollectionRun,
  interruptRunningRuns,
  lastFinishedRunAt,
  listCollectionRuns,
  listLatestFinishedRuns,
  startCollectionRun,
} from './collection-runs.ts';

test('a run finishes with what is given and keeps the rest', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const { id, ...started } = startCollectionRun(store, { siteUid, runKind: 'dfs_paid', summary: { a: 1 } });
  expect(started).toMatchObject({
    status: 'running',
    finished_at: null,
    cost_micros: 0,
    summary_json: '{"a":1}',
  });
  expect(lastFinishedRunAt(store, siteUid, 'dfs_paid')).toBeNull();

  finishCollectionRun(store, id, { status: 'partial', costMicros: 1234.5, payloadBlobSha256: 'abc' });
  expect(getCollectionRun(store, id)).toMatchObject({ cost_micros: 1235, summary_json: '{"a":1}' });
  const again = finishCollectionRun(store, id, { status: 'ok', summary: { b: 2 }, payloadBlobSha256: null });
  expect(again).toMatchObject({
    status: 'ok',
    cost_micros: 1235,
    summary_json: '{"b":2}',
    payload_blob_sha256: 'abc',
  });
  expect(finishCollectionRun(store, 99, { status: 'ok' })).toBeNull();
  expect(() => finishCollectionRun(store, id, { status: 'ok', costMicros: Number.NaN })).toThrow(
    'An amount of money was not a usable number',
  );
});

test('runs left running by a stopped service are failed, with their summaries kept', () => {
  const store = workspaceStore();
  const runs = ['{"pages":3}', 'null'].map((summary) => {
    const { id } = startCollectionRun(store, { siteUid: siteIn(store), runKind: 'daily_free' });
    store.db.prepare('UPDATE collection_runs SET summary_json = ? WHERE id = ?').run(summary, id);
    return id;
  });
  expect(interruptRunningRuns(store)).toBe(2);
  expect(runs.map((id) => getCollectionRun(store, id))).toEqual([
    expect.objectContaining({
      status: 'failed',
      finished_at: expect.any(String),
      summary_json: '{"pages":3,"interrupted_reason":"daemon_restarted"}',
    }),
    expect.objectContaining({ summary_json: '{"interrupted_reason":"daemon_restarted"}' }),
  ]);
  expect(interruptRunningRuns(store)).toBe(0);
});

test('the last finish with data and the latest outcome are told apart', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const outcomes = (['ok', 'partial', 'failed'] as const).map((status, index) => {
    const { id } = startCollectionRun(store, {
      siteUid,
      runKind: 'daily_free',
      startedAt: `2026-12-0${index + 1}`,
    });
    finishCollectionRun(store, id, { status, finishedAt: `2026-12-0${index + 1}T01:00:00Z` });
    return id;
  });
  const running = startCollectionRun(store, { siteUid, runKind: 'daily_free', startedAt: '2026-12-04' });
  const import_ = startCollectionRun(store, {
    siteUid: siteIn(store),
    runKind: 'import',
    startedAt: '2026-12-01',
  });
  finishCollectionRun(store, import_.id, { status: 'ok' });

  expect(lastFinishedRunAt(store, siteUid, 'daily_free')).toBe('2026-12-02T01:00:00Z');
  expect(listLatestFinishedRuns(store).map((run) => run.id)).toEqual([outcomes[2], import_.id]);
  expect(listCollectionRuns(store, siteUid, 2).map((run) => run.id)).toEqual([running.id, outcomes[2]]);
  expect(listCollectionRuns(store)).toHaveLength(5);
});
