import type { CommandInput } from '#engine/browser/protocol.ts';
import { Slots } from '../jobs/slots.ts';
import type { HttpClient } from '../sources/http/http-client.ts';
import type { CrawlerRules } from '../sources/web/crawler-rules.ts';

export type Answer = Omit<CommandInput<'Fetch.fulfillRequest'> & object, 'requestId'>;

export interface AskedByPage {
  url: string;
  method: string;
  headers: Record<string, string>;
  /** The browser's word for what it wants it for. */
  type: string;
}

const AT_ONCE = 4;
const TIMEOUT_MS = 10_000;
const MAX_BYTES = 5_000_000;
const MOST_KEPT_BYTES = 20_000_000;

/** What can change a page's text. Pictures, fonts and films can't, and what a frame shows is no text of the page. */
const WANTED = ['Script', 'XHR', 'Fetch'];
/** Nobody's visit: counted, it would falsify the very figures that the owner looks at here. */
const COUNTERS =
  /(^|\.)(google-analytics\.com|googletagmanager\.com|analytics\.google\.com|doubleclick\.net|googleadservices\.com|googlesyndication\.com|facebook\.(com|net)|clarity\.ms|hotjar\.(com|io)|bat\.bing\.com|cloudflareinsights\.com|plausible\.io|matomo\.cloud|segment\.(com|io)|mixpanel\.com|hs-analytics\.net|hs-scripts\.com|linkedin\.com|licdn\.com|tiktok\.com|pinterest\.com|pinimg\.com)$/;
/** Headers that hold for our own connection only. The browser gets what we read, unpacked and whole. */
const OF_THE_CONNECTION = [
  'content-encoding',
  'content-length',
  'transfer-encoding',
  'connection',
  'keep-alive',
];
const PASSED_ON = ['accept', 'accept-language', 'origin', 'referer', 'cookie', 'x-requested-with'];

/**
 * Fetches what a page asks for while a browser shows it. The browser itself reaches nothing, so that all of it goes
 * through the service's own client, each redirect included: to public addresses only.
 */
export class PageResources {
  readonly #http: HttpClient;
  readonly #rules: CrawlerRules;
  readonly #signal: AbortSignal;
  readonly #slots = new Slots(AT_ONCE);
  /** Scripts that every page of a site loads are fetched once. */
  readonly #scripts = new Map<string, Promise<Answer | null>>();
  #keptBytes = 0;

  constructor(http: HttpClient, rules: CrawlerRules, signal: AbortSignal) {
    this.#http = http;
    this.#rules = rules;
    this.#signal = signal;
  }

  /** Null for what the page has to do without. */
  fetch(asked: AskedByPage): Promise<Answer | null> {
    // A page may wait for its styles before it goes on.
    if (asked.type === 'Stylesheet') return Promise.resolve(EMPTY_STYLES);
    const url = URL.parse(asked.url);
    const isWanted =
      WANTED.includes(asked.type) && asked.method === 'GET' && url?.protocol.startsWith('http');
    if (!url || !isWanted || COUNTERS.test(url.hostname)) return Promise.resolve(null);
    if (asked.type !== 'Script') return this.#ask(asked);
    const kept = this.#scripts.get(asked.url);
    if (kept) return kept;
    const answer = this.#ask(asked);
    if (this.#keptBytes < MOST_KEPT_BYTES) this.#scripts.set(asked.url, answer);
    return answer;
  }

  #ask({ url, headers, type }: AskedByPage): Promise<Answer | null> {
    return this.#slots.take(async () => {
      try {
        if ((await this.#rules.allows(url)) !== true) return null;
        const answer = await this.#http.request({
          url,
          headers: passedOn(headers),
          // The page is told of each redirect, as it may matter where its script came from.
          maxRedirects: 0,
          maxBytes: MAX_BYTES,
          timeoutMs: TIMEOUT_MS,
          signal: this.#signal,
        });
        if (type === 'Script') this.#keptBytes += answer.body.length;
        return {
          responseCode: answer.status,
          responseHeaders: [...answer.headers]
            .filter(([name]) => !OF_THE_CONNECTION.includes(name))
            .map(([name, value]) => ({ name, value })),
          body: answer.body.toString('base64'),
        };
      } catch {
        // A page has to live with what it can't load, here as in any browser.
        return null;
      }
    });
  }
}

const EMPTY_STYLES: Answer = {
  responseCode: 200,
  responseHeaders: [
    { name: 'Content-Type', value: 'text/css' },
    { name: 'Access-Control-Allow-Origin', value: '*' },
  ],
};

function passedOn(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => PASSED_ON.includes(name.toLowerCase())),
  );
}
