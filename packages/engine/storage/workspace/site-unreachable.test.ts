/*
 * Follows one site through an outage: a first failed check, a refresh, the recovery and a second
 * outage.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import { listCrawlFindings } from './crawl-findings.ts';
import { clearSiteUnreachable, getOpenSiteUnreachable, recordSiteUnreachable } from './site-unreachable.ts';

test('an outage is one finding, first seen at its first failed check', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  // Run 7 is stored first, because the first failure names it.
  run(
    store.db,
    `INSERT INTO collection_runs (id, site_uid, run_kind, started_at, status)
     VALUES (7, :siteUid, 'canary', '', 'failed')`,
    { siteUid },
  );
  const failed = (checkedAt: string, httpStatus: number | null, runId?: number) =>
    recordSiteUnreachable(store, {
      siteUid,
      runId,
      pageUrl: 'https://bakery.example/',
      reason: 'refused',
      httpStatus,
      source: 'check',
      checkedAt,
    });
  // On the first failure the first-seen and last-checked times are equal.
  expect(failed('2026-08-05T10:00:00Z', 503, 7)).toMatchObject({
    severity: 'high',
    title: 'Site unreachable',
    detail:
      'https://bakery.example/ could not be reached (refused, HTTP 503). ' +
      'First seen 2026-08-05T10:00:00Z; last checked 2026-08-05T10:00:00Z.',
  });
  // This check has no run and no HTTP status: the finding keeps run 7, while the detail loses its
  // "HTTP 503".
  const refreshed = failed('2026-08-05T10:05:00Z', null);
  // The evidence holds `httpStatus` as null but has no `message`, since JSON.stringify drops
  // undefined members.
  expect(refreshed).toMatchObject({
    run_id: 7,
    detected_at: '2026-08-05T10:00:00Z',
    detail:
      'https://bakery.example/ could not be reached (refused). ' +
      'First seen 2026-08-05T10:00:00Z; last checked 2026-08-05T10:05:00Z.',
    evidence_json:
      '{"reason":"refused","httpStatus":null,"source":"check",' +
      '"firstSeenAt":"2026-08-05T10:00:00Z","lastCheckedAt":"2026-08-05T10:05:00Z"}',
  });
  // Two failures, still one finding.
  expect(listCrawlFindings(store)).toEqual([refreshed]);

  // The second clear finds nothing open and answers false.
  expect([clearSiteUnreachable(store, siteUid), clearSiteUnreachable(store, siteUid)]).toEqual([true, false]);
  expect(getOpenSiteUnreachable(store, siteUid)).toBeNull();
  // The earlier finding is resolved, so this failure opens another with its own first-seen time.
  const next = failed('2026-08-06T10:00:00Z', null);
  expect(next.id).not.toBe(refreshed.id);
  expect(next.detail).toContain('First seen 2026-08-06T10:00:00Z');
});
