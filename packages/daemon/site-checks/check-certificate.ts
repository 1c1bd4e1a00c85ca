/*
 * Asks a host for its certificate and stores what it shows, and separately words why a certificate
 * isn't trusted. The two functions share nothing but `ServedCertificate`: a caller hands what the
 * first returned to the second, with the time to judge it by.
 */
import { saveSiteCertificate } from '#engine/storage/workspace/site-certificates.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { plainDate } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import type { ServedCertificate } from '../sources/http/served-certificate.ts';

/** Looks at the certificate that a host shows, also at a bad one. Null when it shows none. */
export async function checkCertificate(
  { http, stores }: ServiceContext,
  { site_uid: siteUid }: SiteRow,
  host: string,
  signal: AbortSignal,
): Promise<ServedCertificate | null> {
  try {
    const certificate = await http.certificate(`https://${host}/`, signal);
    const seenAt = isoUtcNow();
    saveSiteCertificate(stores.workspace, { siteUid, host, ...certificate, seenAt });
    return certificate;
  } catch (error) {
    // Only a failed request counts as no certificate, and nothing is stored then. Other errors,
    // such as one from the store, go on to the caller.
    if (error instanceof HttpFailure) return null;
    throw error;
  }
}

/** What is wrong with a certificate that no browser trusts. */
export function certificateProblem({ notBefore, notAfter }: ServedCertificate, now: Date): string {
  const time = isoUtcNow(now);
  // Compared as text, so all three times need the same UTC format.
  if (notAfter < time) return `Its certificate ended on ${plainDate(notAfter)}.`;
  if (notBefore > time) return `Its certificate is not valid before ${plainDate(notBefore)}.`;
  return 'Its certificate is for another name, is sent without its chain, or comes from nobody that browsers trust.';
}
