export interface HomePage {
  /** Made from the domain, for a site that nobody has named yet. */
  name: string;
  /** The host without a leading "www." */
  domain: string;
  /** Scheme, host and port, and nothing after them. */
  url: string;
}

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;
const DOMAIN_LABEL = /^[a-z\d]([a-z\d-]{0,61}[a-z\d])?$/;
const LONGEST_DOMAIN = 253;

/** Where the site begins that any pasted address belongs to; null for what is no public web address. */
export function homePage(text: string): HomePage | null {
  const typed = text.trim();
  if (typed === '' || /[\s\\]/.test(typed)) return null;
  const address = HAS_SCHEME.test(typed) ? typed : `https://${typed}`;
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return null;

  const domain = bare(url.hostname);
  const labels = domain.split('.');
  const isPublic = labels.length > 1 && labels.every((label) => DOMAIN_LABEL.test(label));
  if (!isPublic || domain.length > LONGEST_DOMAIN) return null;
  // An international name is no longer itself once it is parsed.
  const host = domain.startsWith('xn--') ? bare(hostAsTyped(address)) : domain;
  return { name: nameOf(host), domain, url: url.origin };
}

function bare(host: string): string {
  return host.replace(/^www\./, '').replace(/\.$/, '');
}

function hostAsTyped(address: string): string {
  return address
    .replace(HAS_SCHEME, '')
    .split(/[/?#:]/, 1)[0]!
    .toLowerCase();
}

function nameOf(host: string): string {
  const words = host.split('.', 1)[0]!.split('-').filter(Boolean);
  return words.map(([first, ...rest]) => first!.toUpperCase() + rest.join('')).join(' ');
}
