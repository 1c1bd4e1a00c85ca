import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** The bare host of a web address, whatever way it was typed. */
export function hostIn(address: string): string {
  const host = normalizeDomain(address);
  if (host !== '' && URL.canParse(`https://${host}`)) return host;
  throw notAnAddress(address, 'domain');
}

/** A web address as it was typed, with a scheme and without a login: it is shown everywhere, and no request sends one. */
export function webAddress(typed: string): string {
  const address = typed.trim();
  const complete = address.includes('://') ? address : `https://${address}`;
  // A second scheme would be read as the host.
  const hasTwoSchemes = /^\w+:\/\/[^/]*:\/\//.test(complete);
  const url = URL.parse(complete);
  if (!url || !/^https?:$/.test(url.protocol) || hasTwoSchemes) throw notAnAddress(typed, 'url');
  if (url.username === '' && url.password === '') return complete;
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
