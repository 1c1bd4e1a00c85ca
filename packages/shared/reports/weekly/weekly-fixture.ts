/*
 * Builds the inputs for a weekly report, as a complete and consistent case that tests can vary.
 * Each call returns a new outer object, but the empty landing pages are one shared constant, so
 * override by spreading and don't change them in place.
 */
import { addDays } from '../../calendar-day.ts';
import type { WeeklyInputs, WeeklyRelease, WeeklyTraffic } from './weekly-inputs.ts';

/**
 * Daily clicks, Monday to Sunday. They add up to 417, and the row below to 454, the totals given
 * to week() further down; change them together.
 */
const PREVIOUS = [61, 68, 70, 66, 63, 47, 42];
const CURRENT = [66, 74, 72, 75, 70, 52, 45];
const NOTHING = { knownDays: 0, truncatedDays: 0, olderDays: 0, rows: [] };

/** Two whole weeks of a plumber's site, with one page frozen since before them. */
export function weeklyInputs(): WeeklyInputs {
  const week = (startDate: string, endDate: string, clicks: number, impressions: number) => ({
    startDate,
    endDate,
    knownDays: 7,
    clicks,
    impressions,
    position: 8,
  });
  // The end is six days after the start, which makes seven days with both ends counted.
  const traffic = (startDate: string, organicSessions: number): WeeklyTraffic => ({
    siteUid: 'tidewell',
    property: 'properties/7',
    days: 7,
    startDate,
    endDate: addDays(startDate, 6),
    state: 'complete',
    knownDays: 7,
    organicSessions,
    landingPages: NOTHING,
  });
  // The site's domain and property are in mixed case and lack the final slash that the search
  // property has. They still name the same property once parsed as URLs, which is how aligned()
  // compares them.
  return {
    site: {
      site_uid: 'tidewell',
      domain: 'TidewellPlumbing.com.au',
      gsc_property: 'https://TidewellPlumbing.com.au',
      ga4_property_id: '7',
    },
    search: {
      siteUid: 'tidewell',
      days: 7,
      property: 'https://tidewellplumbing.com.au/',
      filterScope: 'unfiltered',
      previous: week('2026-11-23', '2026-11-29', 417, 9204),
      current: week('2026-11-30', '2026-12-06', 454, 9820),
      daily: [...PREVIOUS, ...CURRENT].map((clicks, at) => ({ date: addDays('2026-11-23', at), clicks })),
      stale: false,
      freeze: { active: true },
    },
    traffic: {
      ...traffic('2026-11-30', 318),
      landingPages: {
        ...NOTHING,
        knownDays: 7,
        rows: [
          { key: '/emergency', sessions: 124, engagedSessions: 96 },
          { key: '/', sessions: 71, engagedSessions: 48 },
          { key: '/hot-water?utm=1', sessions: 46, engagedSessions: 31 },
          { key: '/gas', sessions: 1, engagedSessions: 1 },
        ],
      },
    },
    earlier: traffic('2026-11-23', 296),
    events: {
      siteUid: 'tidewell',
      releases: [
        release({ release_date: '2026-11-24', post_crawl_read_date: '2026-12-11', freeze_active: true }),
      ],
      activeFreeze: { active: true },
    },
    offline: false,
  };
}

/**
 * Given fields win over the defaults. The id is 1 unless given, so a list of several releases
 * needs its own ids.
 */
export function release(given: Partial<WeeklyRelease> = {}): WeeklyRelease {
  return {
    id: 1,
    site_uid: 'tidewell',
    release_date: '2026-12-01',
    affected_prefixes: ['/hot-water'],
    post_crawl_read_date: null,
    freeze_active: false,
    ...given,
  };
}
