/** Which Google properties belong to a site, and when two spellings name the same one. */

/** What is known of a site while it is still being typed, too. */
export interface SiteToMatch {
  domain: string;
  name: string;
}

interface Ga4Property {
  displayName: string;
  accountName: string | null;
}

export type Matched<Property> = Property & { matchesSite: boolean };

/** A shorter text stands in too many names to say whose they are. */
const TELLING_LENGTH = 4;

/** The host that a property or an address is about, without its "www" */
export function bareHost(value: string): string {
  const address = value
    .trim()
    .toLowerCase()
    .replace(/^sc-domain:/, '')
    .replace(/^[a-z][a-z\d+.-]*:\/\//, '');
  return address
    .replace(/[/?#].*$/s, '')
    .replace(/:\d+$/, '')
    .replace(/^www\./, '');
}

/** What a business calls itself in its host, when that is long enough to know it by */
export function hostStem(host: string): string | null {
  const [label = ''] = host.split('.');
  return label.length >= TELLING_LENGTH ? label : null;
}

/** A property also belongs to a site when one of the two is on a subdomain of the other. */
export function gscPropertyMatchesDomain(siteUrl: string, domain: string): boolean {
  const [property, site] = [bareHost(siteUrl), bareHost(domain)];
  if (!property || !site) return false;
  return property === site || property.endsWith(`.${site}`) || site.endsWith(`.${property}`);
}

/** Whether a property counts the page at an address. One for single addresses tells https from http, and "www." from none. */
export function gscPropertyCounts(property: string, address: string): boolean {
  const counted = normaliseGscProperty(property);
  if (!counted.startsWith('sc-domain:')) return normaliseGscProperty(address).startsWith(counted);
  return `.${bareHost(address)}`.endsWith(`.${bareHost(property)}`);
}

/** Analytics properties have no address: only their names can tell. */
export function ga4PropertyMatchesSite(property: Ga4Property, { domain, name }: SiteToMatch): boolean {
  const text = `${property.displayName} ${property.accountName ?? ''}`.toLowerCase();
  const host = bareHost(domain);
  if (host && text.includes(host)) return true;
  const stem = squash(hostStem(host) ?? '');
  const ownName = squash(name);
  const squashed = squash(text);
  return (
    (stem !== '' && squashed.includes(stem)) ||
    (ownName.length >= TELLING_LENGTH && squashed.includes(ownName))
  );
}

/** The site's own properties first. */
export function gscPropertiesForSite<Property extends { siteUrl: string }>(
  list: readonly Property[],
  domain: string,
): Matched<Property>[] {
  return ownFirst(list, ({ siteUrl }) => gscPropertyMatchesDomain(siteUrl, domain));
}

/** The site's own properties first. */
export function ga4PropertiesForSite<Property extends Ga4Property>(
  list: readonly Property[],
  site: SiteToMatch,
): Matched<Property>[] {
  return ownFirst(list, (property) => ga4PropertyMatchesSite(property, site));
}

/** Only for comparing: Google wants a property spelled as its own list has it. */
export function normaliseGscProperty(value: string): string {
  const property = value.trim().toLowerCase();
  return property.startsWith('sc-domain:') || property.endsWith('/') ? property : `${property}/`;
}

/** Only for comparing. */
export function normaliseGa4PropertyId(value: string): string {
  return value.trim().replace(/^properties\//i, '');
}

/** Empty also for what is no property: mostly a measurement ID, "G-" and letters, which stands where people look first. */
export function linkedGa4PropertyId(value: string | null): string {
  const id = normaliseGa4PropertyId(value ?? '');
  return /^[1-9]\d{0,19}$/.test(id) ? id : '';
}

function ownFirst<Property>(
  list: readonly Property[],
  matches: (property: Property) => boolean,
): Matched<Property>[] {
  const marked = list.map((property) => ({ ...property, matchesSite: matches(property) }));
  return [...marked.filter(({ matchesSite }) => matchesSite), ...marked.filter((own) => !own.matchesSite)];
}

function squash(text: string): string {
  return text.toLowerCase().replace(/[^a-z0-9]/g, '');
}
