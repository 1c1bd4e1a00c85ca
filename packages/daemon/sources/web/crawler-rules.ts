import { PRODUCT_NAME } from '#shared/brand.ts';
import type { HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';
import { type RobotsFetch, robotsInForce } from './robots-access.ts';
import { crawlDelayFor, MOST_ROBOTS_BYTES, type RobotsTxt, robotsVerdict } from './robots-txt.ts';

const TIMEOUT_MS = 15_000;
const SHORTEST_PAUSE_MS = 250;
const LONGEST_PAUSE_MS = 10_000;
/** Then there is no site that could have rules. */
const NO_SITE = ['dns_failure', 'connection_failure', 'tls_failure', 'blocked_by_guard'];

/** What the hosts of a site ask of crawlers, each in a robots.txt of its own. */
export class CrawlerRules {
  readonly #http: HttpClient;
  readonly #signal: AbortSignal;
  readonly #rules = new Map<string, Promise<RobotsTxt | null>>();

  constructor(http: HttpClient, signal: AbortSignal) {
    this.#http = http;
    this.#signal = signal;
  }

  /** Null when the rules can't be known, and nothing may be fetched. Throws when the host can't be reached at all. */
  async allows(address: string, crawler = PRODUCT_NAME): Promise<boolean | null> {
    const { origin, pathname, search } = new URL(address);
    const rules = await this.#of(origin);
    return rules && robotsVerdict(rules, crawler, pathname + search).isAllowed;
  }

  /** How long to leave a host alone between two pages: as long as it asks for, within reason. */
  async pauseMs(address: string, atLeastMs = 0): Promise<number> {
    // A host that can't be reached is told by what comes next.
    const rules = await this.#of(new URL(address).origin).catch(() => null);
    const askedMs = rules ? crawlDelayFor(rules, PRODUCT_NAME) * 1000 : 0;
    return Math.min(Math.max(SHORTEST_PAUSE_MS, atLeastMs, askedMs), LONGEST_PAUSE_MS);
  }

  #of(origin: string): Promise<RobotsTxt | null> {
    return this.#rules.getOrInsertComputed(origin, async () => robotsInForce(await this.#fetch(origin)));
  }

  async #fetch(origin: string): Promise<RobotsFetch> {
    try {
      const { status, body } = await this.#http.request({
        url: `${origin}/robots.txt`,
        maxBytes: MOST_ROBOTS_BYTES,
        tooLong: 'cut',
        timeoutMs: TIMEOUT_MS,
        tries: 2,
        signal: this.#signal,
      });
      return { http_status: status, body: body.toString(), error: null };
    } catch (error) {
      if (!(error instanceof HttpFailure) || NO_SITE.includes(error.reason)) throw error;
      return { http_status: null, body: null, error: error.reason };
    }
  }
}
