import { hash } from 'node:crypto';
import bundled from '#daemon/holidays/au-holidays.json' with { type: 'json' };
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { HolidayRegion } from '#shared/holiday-regions.ts';
import type { StandInGoogle } from '../google/google.ts';
import { refusals } from '../google/refusals.ts';
import type { StandInProperty } from '../google/search-console.ts';
import type { Internet } from '../internet/internet.ts';
import { addressOf, type Business, pagesOf } from './business.ts';
import { BUSINESSES, business } from './businesses.ts';
import { EDITS, type Edit } from './edits.ts';
import { iconOf } from './icon.ts';
import { Random } from './random.ts';
import { type Days, searchesOn } from './searches.ts';
import { visitsOn } from './visits.ts';

/** How a business's site is at the moment. */
interface SiteState {
  robots: string;
  /** Paths that answer with 404. */
  gone: Set<string>;
}

const ROBOTS = 'User-agent: *\nDisallow: /cart\n';
const SHUT = 'User-agent: *\nDisallow: /\n';

/** Google keeps the figures of so many days at hand: as many as the service may ask for again. */
const RECENT_DAYS = 30;

/** The sites of the seeded workspace as visitors and Google see them. */
export class Sites {
  readonly #internet: Internet;
  readonly #google: StandInGoogle;
  readonly #states = new Map<string, SiteState>();

  /** With `daysBack`, Google can be asked for visits from further back. */
  constructor(internet: Internet, google: StandInGoogle, today: string, daysBack = RECENT_DAYS) {
    this.#internet = internet;
    this.#google = google;
    for (const each of BUSINESSES) {
      this.#states.set(each.slug, { robots: ROBOTS, gone: new Set() });
      this.up(each.slug);
      const lcpMs = Math.round(new Random(each.slug).between(1300, 4700));
      google.pageSpeed.pages.set(addressOf(each), { lcpMs });
    }
    for (const each of BUSINESSES) listAtGoogle(google, each, today, daysBack);
  }

  /** As everything is when the workspace is opened. */
  endAsTold(): void {
    this.breakPages();
    this.loseSearches();
    this.down('marlow-street-dental');
  }

  /** A new version of one site went online with its draft's robots.txt, and one of another lacks a page. */
  breakPages(): void {
    this.#states.get('corrinya-solar')!.robots = SHUT;
    this.#states.get('upper-tarrabool-vet')!.gone.add('/services/equine-dentistry');
  }

  /** Google no longer lets the agency read one property, and has had enough of its questions about another. */
  loseSearches(): void {
    this.#propertyOf('marlow-street-dental').permissionLevel = 'siteUnverifiedUser';
    this.#propertyOf('dustrunner-mechanics').refuses = refusals.searchQuota;
  }

  up(slug: string): void {
    const site = business(slug);
    this.#internet.host(site.domain, (request) => this.#answer(site, new URL(request.url).pathname));
  }

  /** Its name no longer leads anywhere. */
  down(slug: string): void {
    this.#internet.remove(business(slug).domain);
  }

  #propertyOf(slug: string): StandInProperty {
    const siteUrl = searchProperty(business(slug));
    return this.#google.searchConsole.properties.find((property) => property.siteUrl === siteUrl)!;
  }

  #answer(site: Business, path: string): Response {
    const { robots, gone } = this.#states.get(site.slug)!;
    const sitemap = addressOf(site, '/sitemap.xml');
    if (path === '/robots.txt') return new Response(`${robots}Sitemap: ${sitemap}\n`);
    const pages = sitePages(site).filter((page) => !gone.has(page));
    if (path === '/sitemap.xml') {
      const urls = pages.map((page) => `<url><loc>${addressOf(site, page)}</loc></url>`).join('\n');
      const xmlns = 'http://www.sitemaps.org/schemas/sitemap/0.9';
      return new Response(`<urlset xmlns="${xmlns}">\n${urls}\n</urlset>`, {
        headers: { 'content-type': 'application/xml' },
      });
    }
    if (path === '/favicon.ico') {
      const icon = iconOf(site);
      return icon ? new Response(icon) : new Response('', { status: 404 });
    }
    if (!pages.includes(path)) return new Response('<h1>Not found</h1>', { status: 404 });
    const edit = EDITS.find((each) => each.site === site.slug && each.page === path);
    return new Response(pageOf(site, path, edit), {
      headers: { 'content-type': 'text/html; charset=utf-8' },
    });
  }
}

/** What the business's own days are like. */
export function daysOf({ region }: Pick<Business, 'region'>, today: string): Days {
  const holidays: Record<HolidayRegion, Record<string, string>> = bundled.regions;
  return { today, holidays: new Set(Object.keys(holidays[region])) };
}

/** The site's pages, those that nobody searches for among them. */
export function sitePages(site: Business): string[] {
  return site.demand ? pagesOf(site) : ['/', '/about', '/contact'];
}

function titleOf(site: Business, path: string): string {
  const words = path.split('/').at(-1)!.replaceAll('-', ' ');
  if (words === '') return site.homeTitle ?? `${site.name} in ${site.suburbs[0]}`;
  return words[0]!.toUpperCase() + words.slice(1);
}

/** A page with what was changed on it. Whatever that was, its text is another. */
export function pageOf(site: Business, path: string, edit?: Edit): string {
  const title = edit?.title ?? titleOf(site, path);
  const pages = sitePages(site);
  const business = { '@context': 'https://schema.org', '@type': 'LocalBusiness', name: site.name };
  return `<!doctype html>
<html lang="en-AU">
<head>
<title>${title.replace('&', '&amp;')}</title>
<link rel="canonical" href="${addressOf(site, path)}">
<script type="application/ld+json">${JSON.stringify(business)}</script>
</head>
<body>
<nav>${(edit?.links?.(pages) ?? pages)
    .map((page) => `<a href="${page}">${titleOf(site, page).replace('&', '&amp;')}</a>`)
    .join(' ')}</nav>
<h1>${title.replace('&', '&amp;')}</h1>
<p>Serving ${site.suburbs.join(', ')} and nearby.${edit ? ' Prices and times are new.' : ''}</p>
<a class="button" href="/contact">Get a quote</a>
</body>
</html>`;
}

function listAtGoogle(google: StandInGoogle, site: Business, today: string, daysBack: number): void {
  if (!site.demand) return;
  const days = daysOf(site, today);
  const recent = datesBetween(addDays(today, -RECENT_DAYS), today);
  // Worked out when first asked for, since most who open the workspace never do.
  let searches: ReturnType<typeof searchesOn> | undefined;
  google.searchConsole.properties.push({
    siteUrl: searchProperty(site),
    get searches() {
      searches ??= recent.flatMap((date) => searchesOn(site, date, days));
      return searches;
    },
  });
  const { ga4PropertyId: propertyId, keyEvents = [] } = site.settings ?? {};
  if (!propertyId || !/^\d+$/.test(propertyId)) return;
  let visits: ReturnType<typeof visitsOn> | undefined;
  google.analytics.properties.push({
    propertyId,
    displayName: site.name,
    accountName: 'Pennyfern Digital',
    timeZone: site.timeZone,
    defaultUri: addressOf(site),
    get visits() {
      visits ??= datesBetween(addDays(today, -daysBack), today).flatMap((date) =>
        visitsOn(site, date, days, keyEvents),
      );
      return visits;
    },
  });
}

export function searchProperty({ domain, settings }: Pick<Business, 'domain' | 'settings'>): string {
  return settings?.gscProperty ?? `sc-domain:${domain}`;
}

/** The hash of a certificate or page, where only that it differs from others matters. */
export function fingerprint(name: string): string {
  return hash('sha256', name);
}
