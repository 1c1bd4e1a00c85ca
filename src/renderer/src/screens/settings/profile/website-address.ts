import type { SiteRecord } from '#bridge/records/site-record.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { gscPropertyCounts } from '#shared/google-properties.ts';
import { homePage } from '../../../components/site/home-page.ts';

type Address = Partial<Pick<SiteRecord, 'url' | 'domain'>>;

/** What a typed address changes. What is none goes to the service as it is, which says what is wrong with it. */
export function addressChange(site: SiteRecord, typed: string): Address {
  // Any page stands for its site, unless the site has been in a folder of somebody's host.
  const isInFolder = (URL.parse(site.url)?.pathname ?? '/') !== '/';
  const home = isInFolder ? undefined : homePage(typed)?.url.replace(/\.(?=:|$)/, '');
  const url = home ?? typed.trim();
  if ([typed.trim(), url, `${url}/`].includes(site.url)) return {};
  const domain = normalizeDomain(url);
  return domain === normalizeDomain(site.url) ? { url } : { url, domain };
}

export function addressHint({ gsc_property: property }: SiteRecord, { url = '' }: Address): string | null {
  if (!homePage(url)) return null;
  const saved = `It is saved as ${url}.`;
  if (!property || gscPropertyCounts(property, url)) return saved;
  return `${saved} Search Console counts it apart, so choose its property here, too. The history of ${property} is kept, and shows again once you choose that one.`;
}
