import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import { collectReferencedBlobSha256s } from './blob-references.ts';
import { recordReportExport } from './report-exports.ts';
import { insertVisibilityObservation } from './visibility-observations.ts';

test('every evidence blob that a workspace names is found, also when a table is missing', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const hash = (digit: string) => digit.repeat(64);
  run(
    store.db,
    `INSERT INTO collection_runs (site_uid, run_kind, started_at, status, payload_blob_sha256)
     VALUES (:siteUid, 'canary', '', 'ok', :blob), (:siteUid, 'canary', '', 'ok', NULL)`,
    { siteUid, blob: hash('1') },
  );
  recordReportExport(store, { siteUid, format: 'html', title: '', blobSha256: hash('2') });
  const metrics = {
    favicon_blob_sha256: ` ${hash('A')} `,
    LOGO_BLOB_SHA256: hash('b'),
    'favicon-blob-sha256': hash('c'),
    short_blob_sha256: 'd'.repeat(63),
  };
  for (const [key, value] of Object.entries(metrics)) {
    run(
      store.db,
      `INSERT INTO metric_observations (site_uid, observed_date, source, metric_key, value_text)
       VALUES (:siteUid, '', '', :key, :value)`,
      { siteUid, key, value },
    );
  }
  insertVisibilityObservation(store, {
    siteUid,
    batchId: 'b',
    engine: 'claude',
    source: 'manual',
    prompt: '',
    answerBlobSha256: hash('3'),
  });
  const others = ['1', '2', 'a', 'b'].map(hash);
  expect([...collectReferencedBlobSha256s(store)].sort()).toEqual([...others, hash('3')].sort());
  store.db.exec('DROP VIEW v_visibility; DROP TABLE visibility_observations');
  expect([...collectReferencedBlobSha256s(store)].sort()).toEqual(others);
});
