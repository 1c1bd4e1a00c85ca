/*
 * Turns two weeks of search and visit figures, with the site's releases and freezes, into the
 * finished wording and numbers of a client report. `weeklyReport` first refuses inputs that don't
 * belong together, then builds three measures whose deltas steer the headline, the summary and the
 * suggested next step. A delta exists only between two whole weeks, so the sentence builders test
 * it for null before they speak of a rise or fall. Releases and freezes are sorted out once, and
 * the counts, the advice and the event list draw on that one result.
 */
import { addDays } from '../../calendar-day.ts';
import { formatInt, plural } from '../../plain-number.ts';
import type { SearchPeriod } from '../../search/search-changes.ts';
import { whoseForClient } from '../../search/whose-figures.ts';
import { publicPath } from './public-path.ts';
import {
  aligned,
  type WeeklyInputs,
  type WeeklyRelease,
  type WeeklySearch,
  type WeeklyTraffic,
} from './weekly-inputs.ts';
import { date, range } from './weekly-words.ts';

/** All that a client is told of a week. It names no search, no release and no property. */
export interface WeeklyReport {
  /**
   * In lower case, or "Website" where the site's domain holds anything but letters, digits, dots
   * and hyphens.
   */
  domain: string;
  offline: boolean;
  headline: string;
  summary: string;
  searchScope: string;
  /** Whose the figures are, where they aren't the site's own. */
  whose: string[];
  /** The searches end before the latest day that Google has final figures of. */
  stale: boolean;
  next: string;
  /** The last day of the week. */
  end: string;
  current: string;
  previous: string;
  /**
   * The order is fixed, since `summary` takes the measures by position.
   */
  measures: [clicks: Measure, impressions: Measure, sessions: Measure];
  /**
   * Seven days, oldest first, also where a day has no figures.
   */
  bars: DayOfClicks[];
  /**
   * At most three, in the order the landing page rows arrive; they aren't sorted here.
   */
  leaders: { label: string; sessions: number; engaged: number }[];
  landingDays: number;
  rankingNotes: string;
  releaseLine: string;
  freezeLine: string;
  events: { date: string; scope: string; state: string }[];
}

/**
 * A figure may be present for a week with gaps, so `current` and `previous` alone don't show that
 * the weeks can be compared. Only `delta` does.
 */
export interface Measure {
  label: string;
  current: number | null;
  previous: number | null;
  /** Days with figures in each week. */
  days: number;
  previousDays: number;
  /** Null unless both weeks are whole. */
  delta: number | null;
}

/** A day's clicks, and those of the same weekday a week earlier. */
export interface DayOfClicks {
  day: string;
  current: number | null;
  previous: number | null;
}

export function weeklyReport(inputs: WeeklyInputs, showPaths = false): WeeklyReport {
  const { site, search, traffic, earlier, offline } = inputs;
  // Runs before anything is computed, since a delta between different properties or unmatched
  // dates would look like a real change.
  if (!aligned(site.site_uid, inputs)) {
    throw new Error('The site, properties or dates do not match across both weeks.');
  }
  const domain = /^[a-z\d.-]+$/i.test(site.domain) ? site.domain.toLowerCase() : 'Website';
  // A week without a search period gives null with 0 days, which keeps it apart from a week with 0
  // clicks.
  const ofSearch = (label: string, figure: 'clicks' | 'impressions') => {
    const { current, previous } = search;
    const days = [current?.knownDays ?? 0, previous?.knownDays ?? 0] as const;
    return measure(label, current?.[figure] ?? null, previous?.[figure] ?? null, ...days);
  };
  const clicks = ofSearch('Google clicks', 'clicks');
  const impressions = ofSearch('Search impressions', 'impressions');
  const sessions = measure(
    'Organic sessions',
    traffic.organicSessions,
    earlier.organicSessions,
    traffic.knownDays,
    earlier.knownDays,
  );
  const { released, frozen, isFrozen } = changesOf(inputs);
  // A release of this week that is frozen sits in both lists, so the events take it from `frozen`
  // and filter it out of `released`. Spreading both into a new array also lets the sort leave the
  // inputs in their order. A leader's label falls back to its rank when paths are off or
  // `publicPath` gives nothing to show.
  return {
    domain,
    offline,
    headline: leadSentence(clicks, sessions),
    summary: summary(search, traffic, [clicks, impressions, sessions]),
    searchScope: scopeOf(search),
    whose: whoseForClient({ ...search, ...traffic }),
    stale: search.stale,
    next: nextStep(search, clicks, sessions, { isFrozen, hasReleases: released.length > 0 }),
    end: traffic.endDate,
    current: range(traffic),
    previous: range(earlier),
    measures: [clicks, impressions, sessions],
    bars: barsOf(search, traffic.endDate),
    leaders: traffic.landingPages.rows.slice(0, 3).map(({ key, sessions: visits, engagedSessions }, at) => ({
      label: (showPaths && publicPath(key, domain)) || `Landing page ${at + 1}`,
      sessions: visits,
      engaged: engagedSessions,
    })),
    landingDays: traffic.landingPages.knownDays,
    rankingNotes: rankingNotes(traffic),
    releaseLine: released.length
      ? `${plural(released.length, 'release')} during this week`
      : 'No releases logged this week',
    freezeLine: isFrozen
      ? `${frozen.length ? plural(frozen.length, 'active freeze') : 'Active freeze'} across all releases`
      : 'No active freezes',
    events: [...frozen, ...released.filter((release) => !release.freeze_active)]
      .sort(
        (a, b) =>
          Number(b.freeze_active) - Number(a.freeze_active) || compare(b.release_date, a.release_date),
      )
      .map(eventOf),
  };
}

export function measure(
  label: string,
  current: number | null,
  previous: number | null,
  days: number,
  previousDays: number,
): Measure {
  // Zero is a figure: 0 after 5 gives −5. With 6 known days in either week the delta is null, as
  // the missing day would pass for a loss.
  const isWhole = current !== null && previous !== null && days === 7 && previousDays === 7;
  return { label, current, previous, days, previousDays, delta: isWhole ? current - previous : null };
}

/**
 * The verb carries the sign and the number is absolute: −5 becomes "fell by 5".
 */
export function outcome(activity: string, delta: number): string {
  if (delta === 0) return `${activity} held steady.`;
  return `${activity} ${delta > 0 ? 'rose' : 'fell'} by ${formatInt(Math.abs(delta))}.`;
}

/**
 * Clicks lead whenever they can be compared, and sessions stand in when they can't.
 */
export function leadSentence(clicks: Measure, sessions: Measure): string {
  if (clicks.delta !== null) return outcome('Google clicks', clicks.delta);
  if (sessions.delta !== null) return outcome('Organic sessions', sessions.delta);
  const isPartial = clicks.current !== null || sessions.current !== null;
  return isPartial ? 'A partial view of this week' : 'Waiting for the first figures';
}

/**
 * Adds what the headline left out, then says for each source why a comparison is lacking.
 */
function summary(
  { property, current, previous }: WeeklySearch,
  { state }: WeeklyTraffic,
  [clicks, impressions, sessions]: WeeklyReport['measures'],
): string {
  const sentences: string[] = [];
  // The rate divides clicks by impressions, so both must cover two whole weeks.
  if (clicks.delta !== null && impressions.delta !== null) {
    const [now, before] = [clickRate(current), clickRate(previous)];
    if (now && before) {
      // The rounded texts are compared: 4.46% and 4.54% both read 4.5%, so the rate "held" and
      // never "moved from 4.5% to 4.5%".
      sentences.push(
        now === before
          ? `Click-through rate held at ${now}.`
          : `Click-through rate moved from ${before} to ${now}.`,
      );
    }
  }
  // Without a click delta the sessions are already the headline, and would be told twice.
  if (clicks.delta !== null && sessions.delta !== null) {
    sentences.push(outcome('Organic sessions', sessions.delta));
  }
  if (clicks.delta === null) {
    sentences.push(
      property ? 'Search Console needs two full weeks to compare clicks.' : 'Search Console is disconnected.',
    );
  }
  if (sessions.delta === null) {
    sentences.push(
      state === 'not_linked' ? 'GA4 is disconnected.' : 'GA4 needs two full weeks to compare sessions.',
    );
  }
  return sentences.join(' ');
}

/** With one decimal; null where nothing was shown. */
function clickRate(period: SearchPeriod | null): string | null {
  // The loose comparison catches a missing period as well as null clicks. Zero clicks pass and
  // give "0.0%", while zero impressions would divide by zero.
  if (period?.clicks == null || !period.impressions) return null;
  // Scaling by 1000 and rounding leaves tenths of a percent: 67 clicks of 1450 give 46.2, then 46,
  // then "4.6%".
  return `${(Math.round((period.clicks * 1000) / period.impressions) / 10).toFixed(1)}%`;
}

function scopeOf({ property, filterScope }: WeeklySearch): string {
  if (!property) return 'Disconnected';
  if (filterScope === 'unfiltered') return 'All countries';
  // "country:aus" becomes "AUS". The pattern is anchored at both ends, so any other filter gets
  // the general label.
  return /^country:([a-z]+)$/i.exec(filterScope)?.[1]?.toUpperCase() ?? 'Filtered property';
}

/**
 * Gives one piece of advice, the first that applies, so the order of the checks is their priority.
 */
function nextStep(
  { stale, property }: WeeklySearch,
  clicks: Measure,
  sessions: Measure,
  { isFrozen, hasReleases }: { isFrozen: boolean; hasReleases: boolean },
): string {
  if (isFrozen) return 'Hold edits on frozen pages. Check the release verdict before making another change.';
  if (stale) return 'Refresh Search Console before judging the latest search movement.';
  if (!property) return 'Connect Search Console to track clicks and impressions.';
  // Past this check the click delta is a number, which the comparison with 0 below relies on.
  if (clicks.delta === null) {
    return 'Check which Search Console days are missing before comparing the weeks.';
  }
  if (clicks.delta < 0) return 'Open Investigate to compare the searches and pages that lost clicks.';
  if (sessions.delta !== null && sessions.delta < 0) {
    return 'Review organic sources and landing pages to locate the drop in sessions.';
  }
  if (hasReleases) return 'Review the logged changes after the comparison window closes.';
  return 'Check which high-impression pages are close to reaching page one.';
}

/** The week's releases, and every freeze that is on, however old its release. */
function changesOf({ search, traffic, events }: WeeklyInputs) {
  // Releases of other sites are dropped first, so they reach neither the counts nor the freeze
  // state.
  const own = events.releases.filter(({ site_uid }) => site_uid === search.siteUid);
  const frozen = own.filter((release) => release.freeze_active);
  // ISO dates sort as text in calendar order, and both ends of the week count. A freeze can also
  // come from the events or the search figures, so `isFrozen` may be true while `frozen` is empty;
  // the freeze line then gives no number.
  return {
    released: own.filter(
      ({ release_date: day, awaitingDeployment }) =>
        !awaitingDeployment && day >= traffic.startDate && day <= traffic.endDate,
    ),
    frozen,
    isFrozen: events.activeFreeze.active || search.freeze.active || frozen.length > 0,
  };
}

function barsOf({ daily }: WeeklySearch, end: string): DayOfClicks[] {
  const clicks = new Map(daily.map((day) => [day.date, day.clicks]));
  // For a week ending 6 December, `ago` 6 gives 30 November, paired with 23 November. A day
  // without an entry stays null, so a gap isn't taken for a day with 0 clicks.
  return [6, 5, 4, 3, 2, 1, 0].map((ago) => ({
    day: addDays(end, -ago),
    current: clicks.get(addDays(end, -ago)) ?? null,
    previous: clicks.get(addDays(end, -ago - 7)) ?? null,
  }));
}

/**
 * A count of 0 gives an empty text, which the filter removes before joining so that no stray space
 * is left.
 */
function rankingNotes({ landingPages: { truncatedDays, olderDays } }: WeeklyTraffic): string {
  return [
    truncatedDays ? `Excluded ${plural(truncatedDays, 'incomplete day')}.` : '',
    olderDays ? `${plural(olderDays, 'day')} from earlier reports matched the daily totals.` : '',
  ]
    .filter(Boolean)
    .join(' ');
}

function eventOf(release: WeeklyRelease): WeeklyReport['events'][number] {
  const { affected_prefixes: prefixes, post_crawl_read_date: review } = release;
  // Only frozen work orders get here, since `changesOf` keeps waiting ones out of the week's
  // releases. That is why the state can be fixed.
  if (release.awaitingDeployment)
    return { date: 'Awaiting deployment', scope: 'Work order', state: 'Frozen' };
  const frozen = review ? `Frozen · review ${date(review)}` : 'Frozen';
  // No prefixes at all, or the root among them, means the whole site is affected.
  return {
    date: date(release.release_date),
    scope: prefixes.length === 0 || prefixes.includes('/') ? 'Site release' : 'Page release',
    state: release.freeze_active ? frozen : 'Logged',
  };
}

/**
 * Compares plain text without a locale. The event sort passes b before a to put the latest date
 * first.
 */
function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
