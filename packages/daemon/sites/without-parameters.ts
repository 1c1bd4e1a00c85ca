import { createHash } from 'node:crypto';

export interface ShownAddress {
  url: string;
  path: string;
  /** Tells pages apart that differ in their parameters alone; null for a page without any. */
  variant: string | null;
}

/** A page's address as it is shown. Parameters can hold names and sessions, so a short sign stands for them. */
export function withoutParameters(address: string): ShownAddress {
  const url = URL.parse(address);
  if (!url) return { url: address, path: address, variant: null };
  const shown = url.origin + url.pathname;
  const variant = url.search ? createHash('sha256').update(url.search).digest('hex').slice(0, 6) : null;
  return { url: shown, path: url.pathname, variant };
}
