/*
 * Puts a site's figures into short phrases for the briefing. The phrases for clicks and sessions
 * name a gap before they give a number, so the count of an incomplete week is not shown as that of
 * a whole one.
 */
import type { BriefingSite } from '#shared/briefing/daily-briefing.ts';
import { formatCalendarDate, formatLocal } from '../../../components/format/dates.ts';
import { formatInt, plural } from '../../../components/format/figures.ts';

/** "Thu, 10 Dec" on this computer's clock */
export function dateLabel(instant: string): string {
  return formatLocal(instant, { weekday: 'short', day: 'numeric', month: 'short' });
}

/**
 * Only a rise needs its sign added: 9 becomes +9, and 0 stays 0.
 */
export function delta(change: number): string {
  return `${change > 0 ? '+' : ''}${formatInt(change)}`;
}

export function freezeText({ freeze }: Pick<BriefingSite, 'freeze'>): string {
  return freeze.until ? `Freeze until ${formatCalendarDate(freeze.until)}` : 'Release freeze active';
}

export function clickText({ search: { current } }: Pick<BriefingSite, 'search'>): string {
  if (!current) return 'No final dates';
  // Has to come before the count: with 5 known days the phrase is "5/7 days reported", even if
  // clicks were counted.
  if (current.knownDays !== 7) return `${current.knownDays}/7 days reported`;
  return current.clicks === null ? 'Clicks unknown' : plural(current.clicks, 'click');
}

export function trafficText({ traffic }: Pick<BriefingSite, 'traffic'>): string {
  if (traffic.state === 'not_linked') return 'GA4 not linked';
  // Missing sessions are named before missing days, and a count of 0 passes on, since only null
  // means that there is no figure.
  if (traffic.sessions === null) return 'No GA4 figures';
  if (traffic.knownDays < 7) return `${traffic.knownDays}/7 days reported`;
  return plural(traffic.sessions, 'session');
}

/** The last day that the site's figures cover */
export function dataEnd({ search, traffic }: BriefingSite): string {
  // The search date wins when there is one. The end of the traffic week serves only if at least
  // one of its days is known.
  const end = search.through ?? (traffic.knownDays > 0 ? traffic.endDate : null);
  if (!end) return 'Awaiting data';
  return `${search.stale ? 'Older data to' : 'To'} ${formatCalendarDate(end)}`;
}
