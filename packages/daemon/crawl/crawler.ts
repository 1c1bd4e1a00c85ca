import { setImmediate as nextTurn, setTimeout as pause } from 'node:timers/promises';
import type { PageObservation } from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { CrawlRunResult } from '#shared/daemon-registry/outputs/crawl.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { pathOnSite, withoutIndexFile } from '#shared/page-address.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import type { Missing } from '../missing/missing.ts';
import { isOnline, offline } from '../site-checks/own-connection.ts';
import { answerText, type HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { CrawlerRules } from '../sources/web/crawler-rules.ts';
import { findNoIndex, type NoIndex } from '../sources/web/find-no-index.ts';
import { assertNotSuspended, isPage, turnsProgramsAway } from '../sources/web/is-page.ts';
import { fingerprintOf, type PageContent, wordsOf } from '../sources/web/read-content.ts';
import { readPageAside } from '../sources/web/read-page-aside.ts';
import { requestPage } from '../sources/web/request-page.ts';
import { type KnownAddress, KnownAddresses, PASSES_WITHIN_MS } from './known-addresses.ts';
import { PageRenderer } from './page-renderer.ts';
import { PageResources } from './page-resources.ts';
import { type ScriptedGap, scriptedGap } from './scripted-gap.ts';

export interface CrawlOptions {
  maxPages: number;
  /** How many links away from the home page. */
  maxDepth?: number | undefined;
  /** Pages that people find in searches. They may be there although nothing links to them. */
  searched: readonly string[];
  /** Told what each page looks like. */
  observe: (page: PageObservation) => void;
}

export interface CrawledNoIndex extends NoIndex {
  /** Only scripts ask for it: whoever runs none can't tell when it is gone. */
  isScripted: boolean;
}

/** What is kept of a page while the others are read. */
export interface CrawledPage {
  url: string;
  title: string | null;
  hasDescription: boolean;
  canonical: string | null;
  noIndex: CrawledNoIndex | null;
  /** Null when there is none, or when nobody could see what scripts make of the page. */
  gap: ScriptedGap | null;
  /** Its scripts may put there what its HTML lacks, and nobody could see. */
  isUnseen: boolean;
}

export interface CrawledSite {
  outcome: NonNullable<CrawlRunResult['outcome']>;
  pages: CrawledPage[];
  addresses: KnownAddresses;
  /** No page was left out that a link leads to. */
  isWhole: boolean;
  missing: Missing[];
}

/** Meanwhile no other job works on the site. */
const LONGEST_CRAWL_MS = 2 * HOUR_MS;
/** In a row. Then the site has trouble, or doesn't want to be read. */
const MOST_REFUSALS = 5;
const REDIRECTS = [301, 302, 303, 307, 308];
/** Redirects and missing pages cost the site as much as others do. */
const ADDRESSES_A_PAGE = 3;

const ROBOTS_UNAVAILABLE: Missing = {
  reason: 'robots_unavailable',
  text: 'Its robots.txt could not be read, so nobody knows which pages a crawler may read. Search engines hold off too.',
};
const KEPT_OUT: Missing = {
  reason: 'robots_disallow',
  text: 'Its robots.txt keeps crawlers out, so no page was read.',
};
const NO_HOME_PAGE: Missing = {
  reason: 'no_home_page',
  text: "Its address leads to no page of this site. Check the address in the site's settings.",
};
const NO_BROWSER: Missing = {
  reason: 'no_browser',
  text: 'No Chromium or Google Chrome was found, so pages were read only as they are served. Install one of them to see what scripts make of them.',
};
const BROKEN_BROWSER: Missing = {
  reason: 'browser_failed',
  text: 'The browser could not show the pages, so some were read only as they are served.',
};

/** Reads a site's pages one after another, as they are served and as a browser shows them. */
export class Crawler {
  readonly #site: SiteRow;
  readonly #options: CrawlOptions;
  readonly #helpers: JobHelpers;
  readonly #rules: CrawlerRules;
  readonly #renderer: PageRenderer | null;
  readonly #addresses: KnownAddresses;
  readonly #pages: CrawledPage[] = [];
  /** The same pages by folder, text and title, since many sites link to a folder and to its index file. */
  readonly #seen = new Set<string>();
  readonly #missing: Missing[] = [];
  /** How many addresses. To ask a broken page again takes no other page's room. */
  #asked = 0;
  #lastTookMs = 0;
  /** What the site last said in place of a page, and how often in a row. */
  #refusal: { why: Missing; times: number } | null = null;

  constructor(site: SiteRow, options: CrawlOptions, helpers: JobHelpers) {
    const { http, stores } = helpers.service;
    const { signal } = helpers;
    this.#site = site;
    this.#options = options;
    this.#helpers = helpers;
    this.#rules = new CrawlerRules(http, signal);
    const resources = new PageResources(http, this.#rules, signal);
    this.#renderer = PageRenderer.find(stores.layout.root, resources, signal);
    this.#addresses = new KnownAddresses(site);
  }

  /** Throws when the job has to end, or this computer is offline, which says nothing about the site. */
  async read(): Promise<CrawledSite> {
    try {
      const failed = await this.#readHomePage();
      if (failed) return this.#result(failed, false);
      for (const address of this.#options.searched) this.#addresses.add(address, 1);
      return this.#result('completed', await this.#readOn());
    } finally {
      await this.#renderer?.end();
    }
  }

  /** Answers why there is nothing to go on from, or null. */
  async #readHomePage(): Promise<CrawledSite['outcome'] | null> {
    const { service, signal } = this.#helpers;
    this.#addresses.add(this.#site.url, 0);
    for (let next = this.#addresses.next(); next; next = this.#addresses.next()) {
      const isAllowed = await this.#allows(next);
      if (isAllowed === false) {
        this.#missing.push(KEPT_OUT);
        return 'completed';
      }
      if (isAllowed) await this.#visit(next);
      if (this.#pages.length > 0) return null;
      if (isAllowed === null && !this.#refusal) {
        if (!(await isOnline(service, signal))) throw offline();
        this.#missing.push(ROBOTS_UNAVAILABLE);
        return 'robots_unavailable';
      }
    }
    if (!(await isOnline(service, signal))) throw offline();
    this.#missing.push(this.#refusal?.why ?? NO_HOME_PAGE);
    return 'site_unreachable';
  }

  /** Answers whether every page has been read that a link leads to. */
  async #readOn(): Promise<boolean> {
    const { maxPages, maxDepth = Number.POSITIVE_INFINITY } = this.#options;
    const { service, safePoint, progress, signal } = this.#helpers;
    const latest = performance.now() + LONGEST_CRAWL_MS;
    const pagesLeft = () =>
      Math.min(maxPages - this.#pages.length, maxPages * ADDRESSES_A_PAGE - this.#asked);
    let isWhole = true;
    for (let next = this.#addresses.next(pagesLeft()); next; next = this.#addresses.next(pagesLeft())) {
      if (performance.now() > latest) return false;
      if (next.depth > maxDepth) {
        isWhole = false;
        continue;
      }
      const isAllowed = await this.#allows(next);
      if (isAllowed === null) next.leadsTo = this.#besideHome(next);
      if (!isAllowed) {
        // With tens of thousands of rules each takes milliseconds, and there can be thousands in a row.
        await nextTurn(null, { signal });
        continue;
      }
      await pause(await this.#rules.pauseMs(next.url, this.#lastTookMs), null, { signal });
      safePoint();
      await this.#visit(next);
      if ((this.#refusal?.times ?? 0) >= MOST_REFUSALS && !(await this.#isOpenBeside(next))) {
        if (next.isUnread && !(await isOnline(service, signal))) throw offline();
        this.#missing.push(this.#refusal!.why);
        return false;
      }
      progress({ done: this.#pages.length, total: Math.min(maxPages, this.#addresses.size) });
    }
    return isWhole && !this.#addresses.isCut && this.#addresses.next() === null;
  }

  /**
   * Whether the site lets nobody into some of its pages, such as those for members, and still into its home page. One that
   * was out of order may work again by now.
   */
  async #isOpenBeside({ status, failedAt }: KnownAddress): Promise<boolean> {
    if (status !== 401 && status !== 403 && failedAt === null) return false;
    const { url } = this.#pages[0]!;
    await this.#untilPassed(failedAt);
    await pause(await this.#rules.pauseMs(url, this.#lastTookMs), null, { signal: this.#helpers.signal });
    const answer = await this.#ask(url);
    if (!answer || !isPage(answer)) return false;
    this.#refusal = null;
    return true;
  }

  /** A page at a spelling of the host that can't be reached is looked for at the home page's, or it would seem gone. */
  #besideHome({ url, depth }: KnownAddress): string | null {
    const { pathname, search } = new URL(url);
    const { origin } = new URL(this.#pages[0]!.url);
    return this.#addresses.add(origin + pathname + search, depth)?.url ?? null;
  }

  /** Null when nobody can tell: then the address is left alone. */
  async #allows({ url }: KnownAddress): Promise<boolean | null> {
    try {
      return await this.#rules.allows(url);
    } catch (error) {
      // It counts for nothing in a row: each link to the site's other spelling, where nothing answers, comes here.
      this.#refusal = { why: problemOf(error), times: this.#refusal?.times ?? 0 };
      return null;
    }
  }

  async #untilPassed(failedAt: number | null): Promise<void> {
    if (failedAt === null) return;
    const rest = failedAt + PASSES_WITHIN_MS - performance.now();
    await pause(Math.max(rest, 0), null, { signal: this.#helpers.signal });
  }

  async #visit(known: KnownAddress): Promise<void> {
    await this.#untilPassed(known.failedAt);
    const began = performance.now();
    if (known.failedAt === null) this.#asked += 1;
    const answer = await this.#ask(known.url);
    this.#lastTookMs = performance.now() - began;
    known.isUnread = answer === null || turnsProgramsAway(answer);
    if (!answer) return;
    const { status, headers } = answer;
    // It was out of order, and others have taken its room.
    if (isPage(answer) && this.#pages.length >= this.#options.maxPages) return this.#addresses.leave(known);
    const mayPass = status >= 500 && known.failedAt === null;
    if (mayPass) this.#addresses.askAgain(known);
    else known.status = status;
    const location = REDIRECTS.includes(status) ? headers.get('location') : null;
    const target = location === null ? null : URL.parse(location, known.url);
    if (target) {
      target.hash = '';
      known.leadsTo = this.#addresses.add(target.href, known.depth)?.url ?? target.href;
    }
    if (known.isUnread || status >= 500) {
      const what = known.isUnread ? `turns programs away (HTTP ${status}).` : `answers with HTTP ${status}.`;
      this.#refuse({ reason: 'http_status', text: `${new URL(known.url).host} ${what}` });
      return;
    }
    if (target || status < 400) this.#refusal = null;
    if (isPage(answer)) await this.#read(known, answer);
  }

  async #ask(url: string): Promise<HttpAnswer | null> {
    try {
      return assertNotSuspended(await requestPage(this.#helpers.service.http, url, this.#helpers.signal));
    } catch (error) {
      this.#refuse(problemOf(error));
      return null;
    }
  }

  async #read({ url, depth, status }: KnownAddress, answer: HttpAnswer): Promise<void> {
    const served = await readPageAside(this.#helpers.service, answerText(answer), url);
    const servedNoIndex = findNoIndex(served, answer.headers, new Date());
    const textSha256 = fingerprintOf(served.text);
    // Of a page that asks to be left out, searches may know only the second address.
    const page = `${withoutIndexFile(url)} ${textSha256} ${served.title}`;
    if (servedNoIndex === null && this.#seen.has(page)) return;
    this.#seen.add(page);
    const shown = await this.#shown(url, answer, served);
    const place = this.#pages.length;
    const noIndex = servedNoIndex ?? (shown && findNoIndex(shown, answer.headers, new Date()));
    const links = new Set([...served.links, ...(shown?.links ?? [])]);
    for (const link of links) this.#addresses.add(link, depth + 1, place);
    this.#pages.push({
      url,
      title: served.title ?? shown?.title ?? null,
      hasDescription: (served.description ?? shown?.description ?? null) !== null,
      canonical: served.canonical,
      noIndex: noIndex && { ...noIndex, isScripted: servedNoIndex === null },
      gap: shown && scriptedGap(served, shown),
      isUnseen: shown === null,
    });
    const isWhole = !answer.isCut && !served.hasMoreLinks;
    this.#options.observe({
      siteUid: this.#site.site_uid,
      pageUrl: url,
      observedAt: isoUtcNow(),
      httpStatus: status!,
      rawHtmlSha256: fingerprintOf(answer.body),
      rawVisibleTextSha256: textSha256,
      hydratedTextSha256: shown && fingerprintOf(shown.text),
      title: served.title,
      h1: served.h1,
      canonicalUrl: served.canonical,
      wordCount: wordsOf(served).length,
      internalLinks: isWhole ? pathsOnSite(this.#site, served.links) : null,
    });
  }

  /** What visitors see. Null when nobody could find out. */
  async #shown(url: string, { headers, body, isCut }: HttpAnswer, served: PageContent) {
    if (!served.hasScripts) return served;
    const html = isCut ? null : await this.#renderer?.render({ url, headers, html: body });
    return html ? readPageAside(this.#helpers.service, html, url) : null;
  }

  #refuse(why: Missing): void {
    this.#refusal = { why, times: (this.#refusal?.times ?? 0) + 1 };
  }

  #result(outcome: CrawledSite['outcome'], isWhole: boolean): CrawledSite {
    if (this.#pages.length > 0 && !this.#renderer) this.#missing.push(NO_BROWSER);
    if (this.#renderer?.hasGivenUp) this.#missing.push(BROKEN_BROWSER);
    return { outcome, pages: this.#pages, addresses: this.#addresses, isWhole, missing: this.#missing };
  }
}

function pathsOnSite(site: SiteRow, links: readonly string[]): string[] {
  const own = links.filter((link) => pathOnSite(site, link) !== null);
  return [...new Set(own.map((link) => new URL(link).pathname))];
}

/** What is wrong with the site's answer. An error that the site has no part in is thrown again. */
function problemOf(error: unknown): Missing {
  if (error instanceof HttpFailure) return { reason: error.reason, text: error.message };
  throw error;
}
