import { all, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** The certificate that a site's host showed when it was last greeted. */
export interface SiteCertificateRow {
  site_uid: string;
  host: string;
  not_before: string | null;
  not_after: string;
  issuer: string | null;
  fingerprint: string | null;
  first_seen_at: string;
  last_seen_at: string;
}

export interface SeenCertificate {
  siteUid: string;
  host: string;
  notBefore: string;
  notAfter: string;
  issuer: string | null;
  fingerprint: string;
  seenAt: string;
}

/** Another certificate than before counts as first seen now. */
export function saveSiteCertificate({ db }: WorkspaceStore, certificate: SeenCertificate): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO site_certificates (site_uid, host, not_before, not_after, issuer, fingerprint, first_seen_at,
         last_seen_at)
       VALUES (:siteUid, :host, :notBefore, :notAfter, :issuer, :fingerprint, :seenAt, :seenAt)
       ON CONFLICT (site_uid, host) DO UPDATE SET
         first_seen_at = iif(fingerprint IS excluded.fingerprint, first_seen_at, excluded.first_seen_at),
         last_seen_at = excluded.last_seen_at, not_before = excluded.not_before, not_after = excluded.not_after,
         issuer = excluded.issuer, fingerprint = excluded.fingerprint`,
      { ...certificate },
    ),
  );
}

export function listSiteCertificates({ db }: WorkspaceStore, siteUid: string): SiteCertificateRow[] {
  return all(db, 'SELECT * FROM site_certificates WHERE site_uid = :siteUid ORDER BY host', { siteUid });
}
