import { once } from 'node:events';
import { isIP } from 'node:net';
import { connect } from 'node:tls';
import { isoUtcNow } from '#shared/stored-time.ts';
import { towards } from './exchange.ts';
import type { Route } from './find-route.ts';

export interface ServedCertificate {
  notBefore: string;
  notAfter: string;
  issuer: string | null;
  fingerprint: string;
}

/** The certificate that a host shows when greeted, also one that no connection could trust. */
export async function servedCertificate(
  { hostname, port }: URL,
  route: Route,
  signal: AbortSignal,
): Promise<ServedCertificate> {
  const host = hostname.replace(/^\[|\]$/g, '');
  const socket = connect({
    host,
    port: route.port ?? Number(port || 443),
    ...towards(route.addresses),
    servername: isIP(host) ? '' : host,
    // Nothing is sent, and nothing read but the certificate.
    rejectUnauthorized: false,
  });
  try {
    await once(socket, 'secureConnect', { signal });
    const { valid_from, valid_to, issuer, fingerprint256 } = socket.getPeerCertificate();
    return {
      notBefore: isoUtcNow(new Date(valid_from)),
      notAfter: isoUtcNow(new Date(valid_to)),
      issuer: [issuer.O, issuer.CN].flat().find((name) => name) ?? null,
      fingerprint: fingerprint256,
    };
  } finally {
    socket.destroy();
  }
}
