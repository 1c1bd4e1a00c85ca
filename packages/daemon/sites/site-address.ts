import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** The bare host of a web address, whatever way it was typed. */
export function hostIn(address: string): string {
  const host = normalizeDomain(address);
  if (host !== '' && URL.canParse(`https://${host}`)) return host;
  throw notAnAddress(address, 'domain');
}

/** A web address as it was typed, with a scheme and without a login: it is shown everywhere, and no request sends one. */
export function webAddress(typed: string, field = 'url'): string {
  const address = typed.trim();
  const complete = address.includes('://') ? address : `https://${address}`;
  // A second scheme would be read as the host, and so would the first folder of a path.
  const hasNoHost = /^\w+:\/\/(?:[^/]*:\/\/|\/)/.test(complete);
  const url = URL.parse(complete);
  if (!url || !/^https?:$/.test(url.protocol) || hasNoHost) throw notAnAddress(typed, field);
  return withoutLogin(complete);
}

/** The same text, unless it is an address that holds a login. */
export function withoutLogin(address: string): string {
  const url = URL.parse(address);
  if (!url || (url.username === '' && url.password === '')) return address;
  url.username = '';
  url.password = '';
  return url.href;
}

function notAnAddress(typed: string, field: string): AppError {
  return new AppError(
    'invalid_input',
    `"${typed.trim()}" is not a web address.`,
    { field },
    'Type it as in a browser, such as example.com.au.',
  );
}
