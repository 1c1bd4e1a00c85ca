/*
 * Warns of certificates that are about to end and tells of those that have ended. The judgement
 * starts from the stored sightings: `certificatesInUse` narrows them to what the site shows now,
 * and `ending` turns each into a condition or into nothing. If the last sighting is too old, the
 * detector says that it cannot run instead of judging a certificate that may have been replaced.
 */
import {
  listSiteCertificates,
  type SiteCertificateRow,
} from '#engine/storage/workspace/site-certificates.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS } from '#shared/durations.ts';
import { plainDate } from '#shared/plain-date.ts';
import { timeZoneOf } from '../../sites/day-of-site.ts';
import { type AlertCondition, cannotRun, type Detector, type Judgement } from './judgement.ts';

/** Certificates are renewed well before their last two weeks, those of a short life before their last quarter. */
const WARN_DAYS = 14;
const WARN_SHARE = 1 / 4;
/** What was seen longer ago may have been replaced since, or belong to an address that the site has left. */
const FRESH_DAYS = 3;

export const certificateExpiry: Detector = {
  name: 'certificate_expiry',
  judge({ stores: { workspace } }, site, open): Judgement {
    const now = Date.now();
    const current = certificatesInUse(workspace, site);
    const latest = current[0]?.last_seen_at;
    if (latest === undefined) return cannotRun('No certificate of the site has been seen yet.', open);
    // This measures against the present, while `certificatesInUse` measures against the latest
    // sighting; both are needed.
    if (now - Date.parse(latest) > FRESH_DAYS * DAY_MS) {
      return cannotRun('The certificate has not been seen for days.', open, latest);
    }
    const timeZone = timeZoneOf(site);
    return {
      evaluatedAt: latest,
      conditions: current.flatMap((certificate) => ending(certificate, now, timeZone) ?? []),
    };
  },
};

/** The last seen first. What an address showed that the site has left since is not among them. */
export function certificatesInUse(workspace: WorkspaceStore, site: SiteRow): SiteCertificateRow[] {
  // Comparing as text gives the order in time as long as the stored times share one ISO form.
  const certificates = listSiteCertificates(workspace, site.site_uid).toSorted((a, b) =>
    b.last_seen_at.localeCompare(a.last_seen_at),
  );
  const latest = Date.parse(certificates[0]?.last_seen_at ?? '');
  // Counted from the latest sighting and not from now, so the set stays the same after a pause in
  // looking. A host last seen three days or more before the others drops out.
  return certificates.filter(({ last_seen_at: at }) => latest - Date.parse(at) < FRESH_DAYS * DAY_MS);
}

function ending(certificate: SiteCertificateRow, now: number, timeZone: string): AlertCondition | null {
  const { host, not_before: notBefore, not_after: notAfter, issuer } = certificate;
  const leftMs = Date.parse(notAfter) - now;
  // An unknown start counts as an endless life, so that the fixed 14 days apply.
  const lifeMs = notBefore === null ? Number.POSITIVE_INFINITY : Date.parse(notAfter) - Date.parse(notBefore);
  // A life of 90 days gives min(14, 22.5), so 14 days of warning; one of 40 days gives min(14,
  // 10), so 10.
  const warnMs = Math.min(WARN_DAYS * DAY_MS, WARN_SHARE * lifeMs);
  if (leftMs > warnMs) return null;
  const day = plainDate(notAfter, { timeZone });
  const found = { subject: host, evidence: { host, notAfter, issuer } };
  // A certificate at the very moment of its end already counts as expired.
  if (leftMs <= 0) {
    const summary = `The certificate of ${host} expired on ${day}.`;
    return {
      ...found,
      kind: 'certificate_expired',
      severity: 'high',
      headline: `Certificate expired on ${day}`,
      summary,
    };
  }
  // The second half of the warning time is urgent: from 7 days left where the warning began at 14,
  // from 5 where it began at 10.
  return {
    ...found,
    kind: 'certificate_expiring',
    severity: leftMs <= warnMs / 2 ? 'high' : 'medium',
    headline: `Certificate expires on ${day}`,
    summary: `The certificate of ${host} expires on ${day}, and no new one is in use yet.`,
  };
}
