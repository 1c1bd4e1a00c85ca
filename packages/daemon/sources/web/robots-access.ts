import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import { parseRobotsTxt, type RobotsTxt, type RobotsVerdict, robotsVerdict } from './robots-txt.ts';

/** What came of asking for robots.txt, as it is stored. */
export type RobotsFetch = Pick<SiteFetchRow, 'http_status' | 'body' | 'error'>;

export interface CrawlerAccess {
  bot: string;
  /** Null when robots.txt could not be read. */
  allowed: boolean | null;
  /** The line that decides, as it stands in the file. */
  rule: string | null;
}

/**
 * The crawlers of AI companies: for answers, for searches, for training. Googlebot is one of them, since AI Overviews are
 * made of what it reads. All but Bytespider, of which nothing is published, say that they follow robots.txt.
 */
const AI_CRAWLERS = [
  'GPTBot',
  'OAI-SearchBot',
  'ClaudeBot',
  'Claude-SearchBot',
  'Claude-User',
  'Googlebot',
  'Google-Extended',
  'PerplexityBot',
  'Applebot-Extended',
  'Meta-ExternalAgent',
  'Amazonbot',
  'Bytespider',
  'CCBot',
];

const NO_RULES = parseRobotsTxt('');

/**
 * The rules in force, or null while search engines can't know them and hold off: a site whose robots.txt fails
 * may have forbidden everything. One without a robots.txt has no rules.
 */
export function robotsInForce({ http_status: status, body, error }: RobotsFetch): RobotsTxt | null {
  if (error === 'too_many_redirects') return NO_RULES;
  if (status === null || status === 429 || status >= 500) return null;
  return status < 300 ? parseRobotsTxt(body ?? '') : NO_RULES;
}

/** Whether search engines may fetch an address, or null while they can't know. */
export function searchEngineAccess(robots: RobotsFetch, address: string): RobotsVerdict | null {
  const rules = robotsInForce(robots);
  const { pathname, search } = new URL(address);
  return rules && robotsVerdict(rules, 'Googlebot', pathname + search);
}

/** What robots.txt says to the crawlers of AI companies about an address. */
export function aiCrawlerAccess(robots: RobotsFetch, address: string): CrawlerAccess[] {
  const rules = robotsInForce(robots);
  const { pathname, search } = new URL(address);
  return AI_CRAWLERS.map((bot) => {
    const verdict = rules && robotsVerdict(rules, bot, pathname + search);
    return { bot, allowed: verdict?.isAllowed ?? null, rule: verdict?.rule?.text ?? null };
  });
}
