import type { JobHelpers } from '../jobs/job.ts';
import { withOrWithoutWww } from '../sites/site-address.ts';
import { answerText, type HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { CrawlerRules } from '../sources/web/crawler-rules.ts';
import { findNoIndex } from '../sources/web/find-no-index.ts';
import { assertNotSuspended, isPage, turnsProgramsAway } from '../sources/web/is-page.ts';
import { readContent, wordsOf } from '../sources/web/read-content.ts';
import { readHead } from '../sources/web/read-head.ts';
import { visitPage } from '../sources/web/request-page.ts';

/** What anybody can see of a home page. Null is what nobody can tell. */
export interface HomePage {
  /** Where it was looked for: the given address, or the same with or without "www." where only that one answers. */
  url: string;
  httpStatus: number | null;
  title: string | null;
  /** Empty where the main heading has no words of its own. */
  h1: string | null;
  /** The page has text of its own before any script has run, so that what it lacks is really missing. */
  hasText: boolean;
  /** The page asks search engines not to list it. */
  isUnlisted: boolean;
  mayGoogleRead: boolean | null;
  /** False for a site that only answers without encryption, of which browsers warn. */
  isSecure: boolean | null;
  /** Why some of it is missing; null when nothing is. */
  problem: { reason: string; text: string } | null;
}

const LEAST_WORDS = 25;
/** There is no such site, or none that anybody else can visit. */
const NOWHERE = ['dns_failure', 'blocked_by_guard'];
/** The site may still answer as sites did long ago. */
const NOT_SECURE = ['connection_failure', 'tls_failure'];

const NOTHING_SEEN = {
  httpStatus: null,
  title: null,
  h1: null,
  hasText: false,
  isUnlisted: false,
};
const KEPT_OUT = {
  reason: 'robots_disallow',
  text: 'Its robots.txt keeps programs out, so the home page was not read.',
};
const RULES_UNKNOWN = {
  reason: 'robots_unavailable',
  text: 'Its robots.txt could not be read, so nobody knows whether programs may read the home page.',
};

type Helpers = Pick<JobHelpers, 'service' | 'signal'>;

/** Reads a stranger's home page as politely as a crawler. Throws when there is no such site. */
export async function readHomePage(url: string, helpers: Helpers): Promise<HomePage> {
  try {
    return await readOn(url, helpers);
  } catch (error) {
    const other = withOrWithoutWww(url);
    if (!(error instanceof HttpFailure) || error.reason !== 'dns_failure' || other === null) throw error;
    return readOn(other, helpers).catch((otherError) => {
      throw otherError instanceof HttpFailure ? error : otherError;
    });
  }
}

async function readOn(url: string, helpers: Helpers): Promise<HomePage> {
  const page = await readAt(url.replace(/^http:/, 'https:'), helpers);
  if (!page.problem) return { ...page, url, isSecure: true };
  if (!NOT_SECURE.includes(page.problem.reason)) return { ...page, url, isSecure: null };
  const plain = await readAt(url.replace(/^https:/, 'http:'), helpers);
  if (plain.problem) return { ...page, url, isSecure: null };
  const { protocol, origin } = new URL(plain.url);
  // Many a bare domain does nothing but lead to the secure "www.".
  return protocol === 'https:'
    ? { ...plain, url: origin, isSecure: true }
    : { ...plain, url, isSecure: false };
}

/** Answers with the address that the page came from. */
async function readAt(
  url: string,
  { service: { http }, signal }: Helpers,
): Promise<Omit<HomePage, 'isSecure'>> {
  const rules = new CrawlerRules(http, signal);
  let mayGoogleRead: boolean | null = null;
  try {
    mayGoogleRead = await rules.allows(url, 'Googlebot');
    const answer = await visitPage(http, rules, url, signal);
    if (answer) {
      assertNotSuspended(answer);
      return { ...whatItSays(answer), url: answer.url, mayGoogleRead, problem: refusalIn(answer) };
    }
    const isKeptOut = (await rules.allows(url)) !== null;
    return { ...NOTHING_SEEN, url, mayGoogleRead, problem: isKeptOut ? KEPT_OUT : RULES_UNKNOWN };
  } catch (error) {
    if (!(error instanceof HttpFailure) || NOWHERE.includes(error.reason)) throw error;
    return { ...NOTHING_SEEN, url, mayGoogleRead, problem: { reason: error.reason, text: error.message } };
  }
}

/** People who open the page may never see what a program is told. */
function refusalIn(answer: HttpAnswer): HomePage['problem'] {
  if (!turnsProgramsAway(answer)) return null;
  return {
    reason: 'turned_away',
    text: `The site turns programs away (HTTP ${answer.status}), so the home page was not read.`,
  };
}

/** The title of an error page says nothing about the business. */
function whatItSays(answer: HttpAnswer) {
  const { status: httpStatus, headers, url } = answer;
  if (!isPage(answer)) return { ...NOTHING_SEEN, httpStatus };
  const html = answerText(answer);
  const content = readContent(html, url);
  const isUnlisted = findNoIndex(readHead(html, url), headers, new Date()) !== null;
  return {
    httpStatus,
    title: content.title,
    h1: content.h1 ?? (content.hasH1 ? '' : null),
    hasText: wordsOf(content).length >= LEAST_WORDS,
    isUnlisted,
  };
}
