import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  createRelease,
  getRelease,
  listReleases,
  setReleaseFreeze,
  setReleaseReadiness,
  signOffReleaseVerdict,
} from './releases.ts';

test('a release keeps what was logged and starts without a verdict', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const plain = createRelease(store, { siteUid, releaseDate: '2026-03-02', label: 'Menus', commitSha: '' });
  expect(plain).toEqual({
    id: plain.id,
    site_uid: siteUid,
    release_date: '2026-03-02',
    label: 'Menus',
    commit_sha: null,
    detection_source: 'manual',
    issues_json: '[]',
    affected_prefixes_json: '[]',
    post_crawl_read_date: null,
    freeze_active: 0,
    verdict: null,
    verdict_metrics_json: null,
    verdict_signed_at: null,
    notes: null,
    verdict_is_final: null,
    verdict_ready_date: null,
  });
  const merged = createRelease(store, {
    siteUid,
    releaseDate: '2026-03-02',
    label: 'Bakery page',
    detectionSource: 'pr_merge',
    issues: ['wo_1'],
    affectedPrefixes: ['/bakery'],
    freezeActive: true,
  });
  expect(merged).toMatchObject({
    issues_json: '["wo_1"]',
    affected_prefixes_json: '["/bakery"]',
    freeze_active: 1,
  });
  const elsewhere = createRelease(store, {
    siteUid: siteIn(store),
    releaseDate: '2026-03-05',
    label: 'Other',
  });
  expect(listReleases(store, siteUid)).toEqual([merged, plain]);
  expect(listReleases(store)).toEqual([elsewhere, merged, plain]);
});

test('a freeze lasts through a sign-off that does not lift it', () => {
  const store = workspaceStore();
  const { id } = createRelease(store, {
    siteUid: siteIn(store),
    releaseDate: '2026-03-02',
    label: 'Menus',
    notes: 'Quiet week',
  });
  setReleaseFreeze(store, id, true, '2026-03-19');
  expect(setReleaseFreeze(store, id, true)).toMatchObject({
    freeze_active: 1,
    post_crawl_read_date: '2026-03-19',
  });
  const early = signOffReleaseVerdict(
    store,
    id,
    'inconclusive',
    { clicks: null },
    { signedAt: '2026-03-20T01:00:00Z' },
  );
  expect(early).toMatchObject({
    verdict: 'inconclusive',
    verdict_metrics_json: '{"clicks":null}',
    verdict_signed_at: '2026-03-20T01:00:00Z',
    freeze_active: 1,
    notes: 'Quiet week',
  });
  const late = signOffReleaseVerdict(store, id, 'worked', {}, { liftFreeze: true, notes: 'Up again' });
  expect(late).toMatchObject({ verdict: 'worked', freeze_active: 0, notes: 'Up again' });
  expect(getRelease(store, id)).toEqual(late);
});

test('readiness is written only when it changes', () => {
  const store = workspaceStore();
  const { id } = createRelease(store, {
    siteUid: siteIn(store),
    releaseDate: '2026-03-02',
    label: 'Menus',
  });
  const changes = [
    { isFinal: false, readyDate: null },
    { isFinal: false, readyDate: null },
    { isFinal: false, readyDate: '2026-03-19' },
    { isFinal: true, readyDate: '2026-03-19' },
    { isFinal: true, readyDate: '2026-03-19' },
  ].map((readiness) => setReleaseReadiness(store, id, readiness));
  expect(changes).toEqual([true, false, true, true, false]);
});

test('a release nobody logged is answered with null or false', () => {
  const store = workspaceStore();
  expect(getRelease(store, 9)).toBeNull();
  expect(setReleaseFreeze(store, 9, true)).toBeNull();
  expect(signOffReleaseVerdict(store, 9, 'worked', {})).toBeNull();
  expect(setReleaseReadiness(store, 9, { isFinal: true, readyDate: null })).toBe(false);
});
