import { plainNumber } from '../plain-number.ts';
import { meaningful } from './count-change.ts';
import type { AddFinding, HistoryFinding } from './history-diagnosis.ts';
import type { HistoryHealth } from './history-signals.ts';
import type { HistoryComparison, HistoryPeriod } from './site-history.ts';

const LEAST_LCP_CHANGE_MS = 500;
const LEAST_PAGES_CHANGE = 3;

export const lcpSources = {
  lab: 'Lab test',
  field_url: 'Page field data',
  field_origin: 'Origin field data',
  legacy_unknown: 'Source unavailable',
} as const;

type Maybe = HistoryFinding | null;
type Readings = Pick<HistoryComparison, 'previous' | 'current'>;

/** What the site's own checks found, whether or not there are any figures beside them. */
export function healthFindings(report: Readings, add: AddFinding): void {
  for (const look of [homeStatus, indexable, mobileLcp, bingIndexed]) add(look(report));
}

/** A reading says nothing of a period that it isn't from. */
export function observedWithin<Reading extends { date: string }>(
  { startDate, endDate }: Pick<HistoryPeriod, 'startDate' | 'endDate'>,
  reading: Reading | null,
): Reading | null {
  return reading && reading.date >= startDate && reading.date <= endDate ? reading : null;
}

function readings<Key extends keyof HistoryHealth>({ previous, current }: Readings, key: Key) {
  return [previous, current].map((period) => observedWithin(period, period.signals.health[key])) as [
    HistoryHealth[Key],
    HistoryHealth[Key],
  ];
}

function homeStatus(report: Readings): Maybe {
  const [before, now] = readings(report, 'homeStatus');
  if (!now) return null;
  const isError = ({ value }: { value: number }) => value >= 400 && value <= 599;
  const hasRecovered = now.value >= 200 && now.value <= 299 && before !== null && isError(before);
  if (!isError(now) && !hasRecovered) return null;
  return {
    metric: 'homeStatus',
    direction: hasRecovered ? 'gain' : before && !isError(before) ? 'loss' : 'check',
    previous: before?.value ?? null,
    current: now.value,
    title: hasRecovered ? 'Home page responded successfully again' : 'Home page returned an error',
    detail: `HTTP ${now.value} on ${now.date}${before ? `, previously HTTP ${before.value}` : ''}.`,
    next: 'Recheck the home page and inspect the response before drawing conclusions about search traffic.',
  };
}

function indexable(report: Readings): Maybe {
  const [before, now] = readings(report, 'indexable');
  if (!now || (now.value && before?.value !== false)) return null;
  return {
    metric: 'indexable',
    direction: now.value ? 'gain' : before?.value ? 'loss' : 'check',
    previous: before && Number(before.value),
    current: Number(now.value),
    title: now.value ? 'The home page allows indexing again' : 'Check home page indexing',
    detail: `The crawl on ${now.date} ${now.value ? 'allowed indexing' : 'flagged an indexing issue'}.`,
    next: 'Check the live page, its indexing directives and the URL Inspection result in Search Console.',
  };
}

/** A lab test and what visitors had can't be compared. */
function mobileLcp(report: Readings): Maybe {
  const [before, now] = readings(report, 'mobileLcpMs');
  if (!before || !now || before.source !== now.source || now.source === 'legacy_unknown') return null;
  if (before.value <= 0 || now.value <= 0 || !meaningful(before.value, now.value, LEAST_LCP_CHANGE_MS)) {
    return null;
  }
  const isLoss = now.value > before.value;
  const inWords = ({ date, value }: typeof now) => `${plainNumber(value)} ms on ${date}`;
  return {
    metric: 'mobileLcpMs',
    direction: isLoss ? 'loss' : 'gain',
    previous: before.value,
    current: now.value,
    title: isLoss ? 'Mobile LCP slowed' : 'Mobile LCP improved',
    detail: `${lcpSources[now.source]} · ${inWords(before)} → ${inWords(now)}.`,
    next: 'Check repeat measurements from the same source before linking load time to a release.',
  };
}

function bingIndexed(report: Readings): Maybe {
  const [before, now] = readings(report, 'bingIndexed');
  if (!before || !now || !meaningful(before.value, now.value, LEAST_PAGES_CHANGE)) return null;
  const isLoss = now.value < before.value;
  const inWords = ({ date, value }: typeof now) => `${plainNumber(value)} on ${date}`;
  return {
    metric: 'bingIndexed',
    direction: isLoss ? 'loss' : 'gain',
    previous: before.value,
    current: now.value,
    title: `Bing reported ${isLoss ? 'fewer' : 'more'} indexed pages`,
    detail: `${inWords(before)} → ${inWords(now)}.`,
    next: 'Inspect affected URLs and sitemap coverage in Bing Webmaster Tools.',
  };
}
