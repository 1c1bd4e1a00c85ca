/*
 * Turns the figures of a weekly comparison into the words that the screen and the Markdown report
 * share. The tables of states and metrics fix the order in which both list things, and the metrics
 * also say which day count and which coverage belong to a figure. A total or a difference is given
 * only for whole weeks; otherwise the reader learns how many days there are. The notes are
 * gathered from several sources, and those with nothing to say drop out.
 */
import type { SiteWeek, WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { scopeLabel, windowLabel } from '#shared/history/history-metrics.ts';
import { whoseFigures } from '#shared/search/whose-figures.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { formatInt, plural } from '../../../components/format/figures.ts';

/** A site's week with the name that the portfolio has for it */
export interface WeeklyEntry {
  name: string;
  site: WeeklySite;
}

/**
 * Ties a figure to the evidence for it: the key finds the total, days tells whether the week is
 * whole, and source finds the coverage that explains a gap.
 */
export interface WeeklyMetric {
  key: 'clicks' | 'impressions' | 'sessions' | 'aiSessions';
  words: string;
  /** Counts the days that have it */
  days: 'searchDays' | 'organicDays' | 'aiDays';
  source: 'search' | 'organic' | 'aiTraffic';
}

/** In the order in which they are listed */
export const WEEKLY_STATES = {
  attention: 'Needs attention',
  improved: 'Improved',
  steady: 'Steady',
  waiting: 'Waiting',
} as const satisfies Record<WeeklySite['state'], string>;

/**
 * Taken from the order of the keys above, so moving a line there changes how the report is sorted
 * and how its totals are listed. The cast is needed because Object.keys returns plain strings.
 */
export const STATE_ORDER = Object.keys(WEEKLY_STATES) as WeeklySite['state'][];

/**
 * Clicks and impressions share their days and source, so a gap in search data shows in both rows.
 */
export const WEEKLY_METRICS: readonly WeeklyMetric[] = [
  { key: 'clicks', words: 'Google clicks', days: 'searchDays', source: 'search' },
  { key: 'impressions', words: 'Impressions', days: 'searchDays', source: 'search' },
  { key: 'sessions', words: 'Organic visits', days: 'organicDays', source: 'organic' },
  { key: 'aiSessions', words: 'AI visits', days: 'aiDays', source: 'aiTraffic' },
];

const WEEK = 7;

/** "30 Nov – 6 Dec 2026 vs 23–29 Nov 2026" */
export function comparison({ current, previous }: WeeklySite): string {
  return `${windowLabel(current)} vs ${windowLabel(previous)}`;
}

export function comparisonWithScope(site: WeeklySite): string {
  return `${comparison(site)} · ${scopeLabel(site.filterScope)}`;
}

/** The total of a whole week, or how much of it there is. */
export function amount(site: WeeklySite, period: 'previous' | 'current', metric: WeeklyMetric): string {
  const week = site[period];
  const value = week[metric.key];
  const days = week[metric.days];
  // A total of 0 over seven days is a real figure and is printed. With 5 days even a known total
  // is held back and reads '5/7 days', unless the source is unlinked, which is said first.
  if (value !== null && days === WEEK) return formatInt(value);
  return site.diagnosis.coverage[metric.source] === 'unlinked' ? 'Not linked' : `${days}/${WEEK} days`;
}

/** Null unless both weeks are whole. */
export function clickChange({ current, previous }: WeeklySite): { value: number; words: string } | null {
  // Beyond the check, this narrows clicks to a number in both weeks, which the subtraction below
  // depends on.
  if (!isWhole(current) || !isWhole(previous)) return null;
  const value = current.clicks - previous.clicks;
  // Only a rise needs a sign added: 52 after 40 gives '+12', and an equal week gives '0'.
  return { value, words: `${value > 0 ? '+' : ''}${formatInt(value)}` };
}

/** What else is known of the week, one sentence each. */
export function evidence({ diagnosis, searchThrough, current, ...site }: WeeklySite): string[] {
  // The rest object lacks the three fields taken out in the parameters, but still has what is read
  // here and by whoseFigures.
  const { watches, experiments: releases, competitors } = site;
  // Each optional note is either a string or false, and the filter at the end removes the false
  // ones while keeping this order. Days are compared as text, which works because year, month and
  // day stand in that order at fixed widths: '2026-12-18' comes before '2026-12-19'.
  return [
    ...whoseFigures(site),
    ...diagnosis.findings.map(({ title, detail }) => `${title} · ${detail}`),
    searchThrough !== null &&
      searchThrough < current.endDate &&
      `Latest saved Search Console day · ${formatCalendarDate(searchThrough)}`,
    watchesInWords(watches),
    releasesInWords(releases),
    (competitors.checked > 0 || competitors.limited) &&
      [
        `${competitors.compared} of ${plural(competitors.checked, 'competitor observation')} compared`,
        `${competitors.changed} changed`,
        ...(competitors.limited ? ['Partial results'] : []),
      ].join(' · '),
    ...diagnosis.caveats,
  ].filter((note) => note !== false);
}

function watchesInWords({
  total,
  compared,
  gained,
  lost,
  unavailable,
}: WeeklySite['watches']): string | false {
  // Comes before the check for zero, so that a failed read is not mistaken for having no watches.
  if (unavailable) return 'Saved watches unavailable. Review the Watchlist in Site history.';
  if (total === 0) return false;
  const count = plural(total, 'watch', 'watches');
  return `${compared} of ${count} compared · ${gained} gained clicks · ${lost} lost clicks`;
}

function releasesInWords(checks: WeeklySite['experiments']): string | false {
  const { total, checked, ready, incomplete, waiting, nextDate, unavailable } = checks;
  if (unavailable) return 'Saved experiments unavailable. Review Experiments in Site history.';
  if (total === 0) return false;
  // With 3 releases, 2 of them checked, the count is added at the end; once all are checked it
  // would say nothing new and is left out.
  return [
    `Release checks · ${ready} ready · ${incomplete} incomplete · ${waiting} upcoming`,
    // Those that are ready have later checks too, but "0 upcoming" and a date would contradict each other.
    ...(nextDate && waiting > 0 ? [`Next check from ${formatCalendarDate(nextDate)}`] : []),
    ...(checked < total ? [`${checked} of ${total} releases checked`] : []),
  ].join(' · ');
}

/**
 * Both conditions are needed: a total may exist for a week with missing days, and the type of
 * clicks allows null. Zero clicks still count as whole.
 */
function isWhole(week: SiteWeek): week is SiteWeek & { clicks: number } {
  return week.clicks !== null && week.searchDays === WEEK;
}
