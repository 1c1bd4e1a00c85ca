import { addDays } from '#shared/calendar-day.ts';
import type { Visits } from '../google/analytics.ts';
import type { Business } from './business.ts';
import { Random } from './random.ts';
import { busyness, type Days, landingShares } from './searches.ts';

/** How many of a site's visits come other than by searches, for each that does. */
const OTHER_WAYS = [
  { channel: 'Direct', source: '(direct)', medium: '(none)', share: 0.42 },
  { channel: 'Organic Social', source: 'facebook.com', medium: 'referral', share: 0.11 },
  { channel: 'Referral', source: 'truelocal.com.au', medium: 'referral', share: 0.05 },
  { channel: 'AI Assistant', source: 'chatgpt.com', medium: 'referral', share: 0.03 },
  { channel: 'Referral', source: 'perplexity.ai', medium: 'referral', share: 0.01 },
] as const;
const ENGINES = [
  { source: 'google', share: 0.93 },
  { source: 'bing', share: 0.05 },
  { source: 'duckduckgo', share: 0.02 },
] as const;
/** Some visitors refuse to be counted. */
const COUNTED = 0.68;
const PROFILE_SHARE = 0.14;
/** How many days ago a site went without the tag that counts. */
const DAYS_UNCOUNTED: Record<string, number> = { 'tidewell-plumbing': 47 };

/** A site's visits on one of its own days. The same each time, as its searches are. */
export function visitsOn(business: Business, date: string, days: Days, keyEvents: string[]): Visits[] {
  const { demand, slug } = business;
  if (!demand || date === addDays(days.today, -(DAYS_UNCOUNTED[slug] ?? 0))) return [];
  const chance = new Random(`${slug} visits ${date}`);
  const organic = demand.clicks * busyness(demand, date, days) * COUNTED;
  const visits = (
    landingPage: string,
    mean: number,
    from: Omit<Visits, 'date' | 'sessions' | 'engagedSessions'>,
  ) => {
    const sessions = chance.count(mean);
    if (sessions === 0) return [];
    const engagedSessions = chance.share(sessions, 0.63);
    const made = Object.fromEntries(keyEvents.map((name) => [name, chance.share(engagedSessions, 0.05)]));
    return [
      { date, landingPage, hostName: business.domain, sessions, engagedSessions, keyEvents: made, ...from },
    ];
  };
  return [
    ...[...landingShares(business)].flatMap(([page, share]) =>
      ENGINES.flatMap(({ source, share: part }) => visits(page, organic * share * part, { source })),
    ),
    ...visits('/', organic * PROFILE_SHARE, { source: 'google', campaign: PROFILE_CAMPAIGN }),
    ...OTHER_WAYS.flatMap(({ share, ...from }) => visits('/', organic * share, from)),
  ];
}

/** Tags the links in the Business Profiles. */
export const PROFILE_CAMPAIGN = 'gbp-listing';
