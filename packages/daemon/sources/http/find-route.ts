import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { HttpFailure } from './http-failure.ts';
import { isPublicAddress } from './public-address.ts';

/** Where a request really goes. */
export interface Route {
  addresses: LookupAddress[];
  /** The address's own port when left out. */
  port?: number;
  /** Who signed the certificate, where that isn't anybody the system trusts. */
  ca?: string;
}

export type FindRoute = (url: URL) => Promise<Route>;

type Lookup = (host: string) => Promise<LookupAddress[]>;

/**
 * Finds a host on the public internet. The connection then goes to the addresses found here, so that a second
 * look-up can't lead elsewhere.
 */
export async function findPublicRoute({ hostname }: URL, find: Lookup = findAddresses): Promise<Route> {
  const host = hostname.replace(/^\[|\]$/g, '');
  const family = isIP(host);
  const addresses = family === 0 ? await find(host) : [{ address: host, family }];
  if (!addresses.every(({ address }) => isPublicAddress(address))) {
    throw new HttpFailure('blocked_by_guard', hostname);
  }
  return { addresses };
}

function findAddresses(host: string): Promise<LookupAddress[]> {
  return lookup(host, { all: true });
}
