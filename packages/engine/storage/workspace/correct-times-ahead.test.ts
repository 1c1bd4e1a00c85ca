import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { get } from '../query.ts';
import { correctTimesAhead } from './correct-times-ahead.ts';
import { recordPageContentHash } from './page-content-hashes.ts';
import { listSiteCertificates, saveSiteCertificate } from './site-certificates.ts';

test('what was seen twice by a clock that was ahead was seen now', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const now = '2026-12-08T09:00:00Z';
  for (const seenAt of ['2027-12-08T09:00:00Z', '2027-12-08T09:05:00Z']) {
    recordPageContentHash(store, {
      siteUid,
      pageUrl: 'https://a.example/',
      httpStatus: 200,
      rawHtmlSha256: 'a'.repeat(64),
      observedAt: seenAt,
    });
    const dates = { notBefore: '2026-01-01T00:00:00Z', notAfter: '2026-12-17T00:00:00Z' };
    saveSiteCertificate(store, {
      siteUid,
      host: 'a.example',
      issuer: null,
      fingerprint: seenAt,
      seenAt,
      ...dates,
    });
  }
  correctTimesAhead(store, now, () => '2026-12-08');
  expect(listSiteCertificates(store, siteUid)).toMatchObject([{ first_seen_at: now, last_seen_at: now }]);
  const pages = 'SELECT count(*) AS count, max(observed_at) AS latest FROM page_content_hashes';
  expect(get(store.db, pages)).toEqual({ count: 1, latest: now });
});
