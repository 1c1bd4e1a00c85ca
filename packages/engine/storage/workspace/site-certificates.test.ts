import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { listSiteCertificates, saveSiteCertificate } from './site-certificates.ts';

test('a host has one certificate, which was first seen when it took the place of another', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const seen = (fingerprint: string, seenAt: string) => {
    const dates = { notBefore: '2026-01-01T00:00:00Z', notAfter: '2026-12-31T00:00:00Z' };
    saveSiteCertificate(store, { siteUid, host: 'a.example', issuer: null, fingerprint, seenAt, ...dates });
    return listSiteCertificates(store, siteUid).map((row) => [row.first_seen_at, row.last_seen_at]);
  };
  seen('AA', 'Monday');
  expect(seen('AA', 'Tuesday')).toEqual([['Monday', 'Tuesday']]);
  expect(seen('BB', 'Wednesday')).toEqual([['Wednesday', 'Wednesday']]);
});
