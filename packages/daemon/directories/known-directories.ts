import { normalizeDomain } from '#shared/canonical-text.ts';
import table from './directories.json' with { type: 'json' };

interface Directory {
  name: string;
  domain: string;
  /** What the path of a business's own page looks like there. */
  listing: RegExp;
}

const directories: readonly Directory[] = table.directories.map(({ name, domain, listing }) => ({
  name,
  domain,
  listing: listing === null ? /[^/]/ : pathForm(listing),
}));

/** The directory that an address is a business's page of; null for any other page. */
export function directoryOf(address: string): string | null {
  const domain = normalizeDomain(address);
  const directory = directories.find((known) => known.domain === domain);
  return directory?.listing.test(new URL(address).pathname) ? directory.name : null;
}

/** "/biz/{name}" stands for every path with something in that place. */
function pathForm(listing: string): RegExp {
  const path = listing.replace(/^https:\/\/[^/]+/, '').replace(/\/$/, '');
  const parts = path.split(/\{\w+\}/).map((part) => RegExp.escape(part));
  return new RegExp(`^${parts.join('[^/]+')}/?$`, 'i');
}
