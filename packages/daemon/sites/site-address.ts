import { normalizeDomain } from '#shared/canonical-text.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** The bare host of a web address, whatever way it was typed. */
export function hostIn(address: string): string {
  const host = normalizeDomain(address);
  if (host !== '' && URL.canParse(`https://${host}`)) return host;
  throw notAnAddress(address, 'domain');
}

/** A web address as it was typed, with a scheme. */
export function webAddress(typed: string): string {
  const address = typed.trim();
  const complete = address.includes('://') ? address : `https://${address}`;
  // A second scheme would be read as the host.
  const hasTwoSchemes = /^\w+:\/\/[^/]*:\/\//.test(complete);
  if (/^https?:$/.test(URL.parse(complete)?.protocol ?? '') && !hasTwoSchemes) return complete;
  throw notAnAddress(typed, 'url');
}

function notAnAddress(typed: string, field: string): AppError {
  return new AppError(
    'invalid_input',
    `"${typed.trim()}" is not a web address.`,
    { field },
    'Type it as in a browser, such as example.com.au.',
  );
}
