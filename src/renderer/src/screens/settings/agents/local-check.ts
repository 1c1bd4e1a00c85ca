/*
 * Reads a site's saved figures over the bridge and words them as a headline, a context line,
 * evidence and a next step. Each check pairs a label with an async reader, which makes the call
 * and hands the result to a function that only builds text and can be used on plain data. Figures
 * that are missing are said to be unavailable and not shown as zero. In the briefing and the
 * investigation an active freeze takes the place of the suggested next step. A failed call rejects
 * to whoever started the check.
 */
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { scopeLabel } from '#shared/history/history-metrics.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { propertyPageLabel } from '../../../components/format/pages.ts';

/** What saved figures say of a site, in a few lines: the same that an agent would read. */
export interface CheckAnswer {
  headline: string;
  context: string;
  evidence: string[];
  next: string | null;
}

/**
 * The readers are function declarations, which are hoisted; as constants further down they would
 * not be initialised yet when this object is built. `satisfies` checks the shape but keeps the
 * three keys, from which Check is made.
 */
export const CHECKS = {
  daily_brief: { label: 'Daily briefing', read: readBriefing },
  investigate_search: { label: 'Investigate clicks', read: readInvestigation },
  organic_traffic: { label: 'Organic traffic', read: readTraffic },
} satisfies Record<string, { label: string; read: (siteUid: string) => Promise<CheckAnswer> }>;
export type Check = keyof typeof CHECKS;

const WEEK = 7;
const FOUR_WEEKS = 28;

interface Window {
  startDate: string;
  endDate: string;
  knownDays: number;
}

/**
 * `days` is the length that was asked for, not one worked out from the dates: 27 known days of 28
 * read '27/28 days'.
 */
const period = ({ startDate, endDate, knownDays }: Window, days: number) =>
  `${formatCalendarDate(startDate)} – ${formatCalendarDate(endDate)} · ${knownDays}/${days} days`;

/**
 * Zero is a figure and stays '0 Google clicks'; only null and undefined become 'Google clicks
 * unavailable'.
 */
const reading = (value: number | null | undefined, unit: string) =>
  typeof value === 'number' ? `${formatInt(value)} ${unit}` : `${unit} unavailable`;

const held = ({ until }: RouteFreeze) =>
  `Release freeze active${until ? ` until ${formatCalendarDate(until)}` : ''}. Check affected pages before editing.`;

/**
 * Null is an unknown change, and differs from zero. formatInt writes the minus itself, so only the
 * plus is added: 12 gives '+12 clicks', -12 gives '-12 clicks'.
 */
function delta(change: number | null): string {
  if (change === null) return 'Comparison unavailable';
  return change === 0 ? 'No change' : `${change > 0 ? '+' : ''}${formatInt(change)} clicks`;
}

/**
 * Drops false, null and empty parts before joining, so `stale && 'Older data'` leaves no loose
 * separator when it is false.
 */
const joined = (...parts: (string | false | null)[]) => parts.filter(Boolean).join(' · ');

async function readBriefing(siteUid: string): Promise<CheckAnswer> {
  const { sites } = await invoke('briefing.daily', { siteUids: [siteUid] });
  // Looked up by uid and not taken as the first row, so that another site's figures cannot appear
  // under this one.
  const site = sites.find((row) => row.siteUid === siteUid);
  if (!site) throw new Error('The briefing leaves out this site.');
  return briefingAnswer(site);
}

export function briefingAnswer({
  search,
  traffic,
  freeze,
}: Pick<BridgeResult<'briefing.daily'>['sites'][number], 'search' | 'traffic' | 'freeze'>): CheckAnswer {
  const { current, previous, change, stale } = search;
  return {
    headline: reading(current?.clicks, 'Google clicks'),
    context: joined(
      scopeLabel(search.scope),
      current ? period(current, WEEK) : 'No Search Console dates',
      stale && 'Older data',
    ),
    evidence: [
      previous ? `${delta(change)} vs ${period(previous, WEEK)}` : 'No previous search period',
      traffic.state === 'not_linked'
        ? 'Google Analytics isn’t linked.'
        : joined(reading(traffic.sessions, 'organic sessions'), 'GA4', period(traffic, WEEK)),
    ],
    next: freeze.active ? held(freeze) : search.next,
  };
}

async function readTraffic(siteUid: string): Promise<CheckAnswer> {
  const traffic = await invoke('site.organicTraffic', { siteUid, days: FOUR_WEEKS });
  return trafficAnswer(traffic);
}

export function trafficAnswer(traffic: BridgeResult<'site.organicTraffic'>): CheckAnswer {
  const context = joined('GA4', period(traffic, FOUR_WEEKS));
  if (traffic.state === 'not_linked') {
    return {
      headline: 'Google Analytics isn’t linked',
      context,
      evidence: [],
      next: 'Link the site’s GA4 property in Settings.',
    };
  }
  return {
    headline: reading(traffic.organicSessions, 'organic sessions'),
    context,
    evidence: [
      rankingLine('Top source', traffic.sources),
      rankingLine('Top landing page', traffic.landingPages),
    ],
    next: traffic.caveats[0] ?? 'Sources and landing pages are separate rankings.',
  };
}

function rankingLine(
  label: string,
  { knownDays, truncatedDays, olderDays, rows: [first] }: BridgeResult<'site.organicTraffic'>['sources'],
): string {
  // A first row counts as the top only when all 28 days are known, no day is truncated and none is
  // older. With 27 known days and one truncated, the line reads '… unavailable · 27/28 days ·
  // truncated'. A complete ranking without rows is unavailable too, at '28/28 days'.
  if (knownDays === FOUR_WEEKS && truncatedDays === 0 && olderDays === 0 && first) {
    const { key, sessions, engagedSessions } = first;
    return `${label} · ${key} · ${formatInt(sessions)} sessions, ${formatInt(engagedSessions)} engaged`;
  }
  return joined(
    `${label} unavailable`,
    `${knownDays}/${FOUR_WEEKS} days`,
    truncatedDays > 0 && 'truncated',
    olderDays > 0 && 'older rows',
  );
}

async function readInvestigation(siteUid: string): Promise<CheckAnswer> {
  return investigationAnswer(await invoke('site.investigation', { siteUid, days: FOUR_WEEKS }));
}

/**
 * A missing previous period simply drops its line here, where the briefing says so in words.
 */
export function investigationAnswer(report: BridgeResult<'site.investigation'>): CheckAnswer {
  const { current, previous, clicksChange, freeze, stale } = report;
  return {
    headline: reading(current?.clicks, 'Google clicks'),
    context: joined(
      scopeLabel(report.filterScope),
      current ? period(current, FOUR_WEEKS) : 'No Search Console dates',
      stale && 'Older data',
    ),
    evidence: [
      ...(previous ? [`${delta(clicksChange)} vs ${period(previous, FOUR_WEEKS)}`] : []),
      ...pageLines(report),
    ],
    next: freeze.active ? held(freeze) : report.next,
  };
}

/** The page that lost most, where every day of both periods is there to say so. */
function pageLines({ pages, pageCoverage, property, freeze, current }: BridgeResult<'site.investigation'>) {
  const { previousDays, currentDays, truncatedDays, filterScope } = pageCoverage;
  const isWhole = previousDays === FOUR_WEEKS && currentDays === FOUR_WEEKS && truncatedDays === 0;
  if (!isWhole) {
    // Without a current period the context already says that there are no dates, so the notice
    // would add nothing.
    return current ? ['Page breakdown incomplete. Check coverage before comparing pages.'] : [];
  }
  // Takes the first loss in the order given and compares no sizes, so the result depends on how
  // the pages are sorted: from 4, -35 and -50 it picks -35.
  const page = pages.find(({ clicksChange }) => clicksChange < 0);
  if (!page) return [];
  const label = propertyPageLabel(page.key, property);
  // The site's own freeze already stands in `next`, so the page's is added only when it tells
  // more: when the site has none active, or one with another end date.
  const isHeldLonger = page.freeze.active && !(freeze.active && freeze.until === page.freeze.until);
  return [
    joined(label, delta(page.clicksChange), scopeLabel(filterScope)),
    ...(isHeldLonger ? [joined(label, held(page.freeze))] : []),
  ];
}
