import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { pathOnSite } from '#shared/page-address.ts';
import { cleanSearch } from '#shared/page-url.ts';

/** An address on the site that a crawl has heard of. */
export interface KnownAddress {
  url: string;
  /** How many links away from the home page it was found. */
  depth: number;
  /** The pages that link to it, by their place in the crawl. */
  linkedFrom: number[];
  /** What it answered. Null until it was asked, or when it gave no answer. */
  status: number | null;
  /** It gave no answer, or turned the crawler away. */
  isUnread: boolean;
  /** When it first answered with a server's error, by `performance.now()`. Most of these pass, so it is asked once more. */
  failedAt: number | null;
  /** Where it redirects to. */
  leadsTo: string | null;
}

/** A site can go on without end, such as a calendar with a link to the next month. */
const MOST_ADDRESSES = 50_000;
const MOST_VARIANTS = 20;
const MOST_REDIRECTS = 10;
/** Hosts are overloaded for moments, and sites out of order while they are updated. */
export const PASSES_WITHIN_MS = 10_000;
/**
 * Files, which are too large to be fetched only to see whether they are there, and what Cloudflare puts in place of an
 * e-mail address, among other things of its own.
 */
const NO_PAGES =
  /^\/cdn-cgi\/|\.(avif|bmp|css|csv|docx?|gif|gz|ico|jpe?g|js|json|m4[av]|mov|mp[34]|pdf|png|pptx?|rar|rss|svg|tiff?|wav|webm|webp|woff2?|xlsx?|xml|zip)$/i;

/** The addresses of a site as a crawl finds them, and those it has still to ask for. */
export class KnownAddresses {
  readonly #site: SiteRow;
  readonly #known = new Map<string, KnownAddress>();
  readonly #variants = new Map<string, number>();
  readonly #waiting: KnownAddress[] = [];
  readonly #failed: KnownAddress[] = [];
  /** Some were left out, since there are too many. */
  isCut = false;

  constructor(site: SiteRow) {
    this.#site = site;
  }

  get size(): number {
    return this.#known.size;
  }

  get all(): Iterable<KnownAddress> {
    return this.#known.values();
  }

  /** Null for what is no page of the site. */
  add(address: string, depth: number, linkedFrom?: number): KnownAddress | null {
    const url = URL.parse(address);
    if (!url) return null;
    url.hash = '';
    url.search = cleanSearch(url.search);
    // Not as it was typed: a site's own address may end without a slash, or have capitals.
    if (pathOnSite(this.#site, url.href) === null || NO_PAGES.test(url.pathname)) return null;
    let known = this.#known.get(url.href);
    if (!known) {
      if (!this.#hasRoomFor(url)) return null;
      known = {
        url: url.href,
        depth,
        linkedFrom: [],
        status: null,
        isUnread: false,
        failedAt: null,
        leadsTo: null,
      };
      this.#known.set(url.href, known);
      this.#waiting.push(known);
    }
    if (linkedFrom !== undefined && known.linkedFrom.at(-1) !== linkedFrom) known.linkedFrom.push(linkedFrom);
    return known;
  }

  /**
   * The next one to ask for, nearest to the home page first. Those that were out of order come last, and before others
   * once no more pages are to be read than these. But nobody waits for one while there are others to read.
   */
  next(pagesLeft = Number.POSITIVE_INFINITY): KnownAddress | null {
    const [failed] = this.#failed;
    const mayHavePassed = failed && performance.now() >= failed.failedAt! + PASSES_WITHIN_MS;
    const isFailedNext = pagesLeft <= 0 || (mayHavePassed && this.#failed.length >= pagesLeft);
    return (isFailedNext ? null : this.#waiting.shift()) ?? this.#failed.shift() ?? null;
  }

  /** Keeps an address that was out of order for later. */
  askAgain(address: KnownAddress): void {
    address.failedAt = performance.now();
    this.#failed.push(address);
  }

  /** Takes back an address whose page there is no room for, as if it had not been asked for. */
  leave(address: KnownAddress): void {
    this.#waiting.push(address);
  }

  /** Whether a page may still be as an earlier crawl found it. What a whole crawl has heard nothing of is gone. */
  mayBeAsBefore(url: string, isWhole: boolean): boolean {
    const known = this.#known.get(url);
    return known?.isUnread || (!isWhole && (known?.status ?? null) === null);
  }

  /** Whether a page, by its place in the crawl, links to an address of which nobody knows yet where it ends. */
  isOpenLink(url: string, place: number): boolean {
    const known = this.#known.get(url);
    const ending = known?.linkedFrom.includes(place) ? this.endOf(known) : null;
    return ending !== null && ending.end.status === null;
  }

  /** The addresses that pages link to, but that are another page's by now. */
  countRedirects(): number {
    return [...this.all].filter(({ leadsTo, linkedFrom }) => leadsTo !== null && linkedFrom.length > 0)
      .length;
  }

  /** Where an address ends up, and after how many redirects. Null when nobody has been there. */
  endOf(address: KnownAddress): { end: KnownAddress; redirects: number } | null {
    let end = address;
    let redirects = 0;
    // Some lead round in a circle.
    while (end.leadsTo !== null && redirects < MOST_REDIRECTS) {
      const next = this.#known.get(end.leadsTo);
      if (!next) return null;
      end = next;
      redirects += 1;
    }
    return { end, redirects };
  }

  #hasRoomFor({ origin, pathname, search }: URL): boolean {
    const page = origin + pathname;
    const variants = (this.#variants.get(page) ?? 0) + 1;
    if (this.#known.size >= MOST_ADDRESSES) this.isCut = true;
    if (this.isCut || (search !== '' && variants > MOST_VARIANTS)) return false;
    this.#variants.set(page, variants);
    return true;
  }
}
