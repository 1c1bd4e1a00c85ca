import { getCACertificates, setDefaultCACertificates } from 'node:tls';

let isTrusted = false;

/**
 * Trusts what the owner's computer trusts, besides the certificates that Node.js brings: virus scanners and company
 * networks answer every request with a certificate of their own. Reading them takes a while, so it is done once needed.
 */
export function trustSystemCertificates(): void {
  if (isTrusted) return;
  isTrusted = true;
  setDefaultCACertificates([...new Set([...getCACertificates('default'), ...getCACertificates('system')])]);
}
