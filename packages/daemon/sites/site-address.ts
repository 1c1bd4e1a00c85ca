import { isIP } from 'node:net';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isPublicAddress } from '../sources/http/public-address.ts';

/** Names that lead nowhere but to this computer or the network around it. */
const PRIVATE_NAMES = /^[^.]+\.?$|\.(?:localhost|local|internal)\.?$/;
/** "example.com,au" can be read as an address, and leads nowhere. */
const NOT_IN_HOSTS = /[^\w.:[\]-]/;

/** The bare host of a web address, whatever way it was typed. */
export function hostIn(address: string): string {
  const host = normalizeDomain(address);
  const url = host === '' ? null : URL.parse(`https://${host}`);
  if (!url || NOT_IN_HOSTS.test(url.hostname)) throw notAnAddress(address, 'domain');
  refusePrivate(url, 'domain');
  return host;
}

/** Where a site begins, whichever of its pages was typed. */
export function homePage(typed: string): string {
  return new URL(webAddress(typed)).origin;
}

/** A web address as it was typed, with a scheme and without a login: it is shown everywhere, and no request sends one. */
export function webAddress(typed: string, field = 'url'): string {
  const address = typed.trim();
  const complete = address.includes('://') ? address : `https://${address}`;
  // A second scheme would be read as the host, and so would the first folder of a path.
  const hasNoHost = /^\w+:\/\/(?:[^/]*:\/\/|\/)/.test(complete);
  const url = URL.parse(complete);
  if (!url || !/^https?:$/.test(url.protocol) || hasNoHost || NOT_IN_HOSTS.test(url.hostname)) {
    throw notAnAddress(typed, field);
  }
  refusePrivate(url, field);
  return withoutLogin(complete);
}

/** The same address with "www." before its host, or without it. Null for a bare IP address, which has no other name. */
export function withOrWithoutWww(address: string): string | null {
  const url = new URL(address);
  if (isIP(url.hostname.replace(/^\[|\]$/g, ''))) return null;
  const [, www, host] = /^(www\.)?(.+)$/.exec(url.hostname)!;
  url.hostname = www ? host! : `www.${host}`;
  return url.pathname === '/' && url.search === '' ? url.origin : url.href;
}

/** The same text, unless it is an address that holds a login. */
export function withoutLogin(address: string): string {
  const url = URL.parse(address);
  if (!url || (url.username === '' && url.password === '')) return address;
  url.username = '';
  url.password = '';
  return url.href;
}

function refusePrivate({ hostname }: URL, field: string): void {
  const host = hostname.replace(/^\[|\]$/g, '');
  if (isIP(host) ? isPublicAddress(host) : !PRIVATE_NAMES.test(host)) return;
  throw new AppError(
    'invalid_input',
    `"${host}" is on this computer or a private network, where nobody else can visit a site.`,
    { field },
    'Type the address that visitors use, such as example.com.au.',
  );
}

function notAnAddress(typed: string, field: string): AppError {
  return new AppError(
    'invalid_input',
    `"${typed.trim()}" is not a web address.`,
    { field },
    'Type it as in a browser, such as example.com.au.',
  );
}
