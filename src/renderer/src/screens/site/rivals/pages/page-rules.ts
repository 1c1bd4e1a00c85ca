import type {
  CompetitorPage,
  CompetitorRanking,
  CompetitorSnapshot,
} from '#shared/competitors/competitor-history.ts';
import { plural } from '../../../../components/format/figures.ts';

export type PageField = CompetitorPage['fields'][number];

/** In the order in which a list offers them. */
export const stateLabels: Record<CompetitorPage['state'], string> = {
  changed: 'Changed',
  review: 'HTML only',
  unchanged: 'No change',
  baseline: 'First check',
  unavailable: 'No successful check',
};

/** In the order in which a table shows them. */
export const labels: Record<PageField, string> = {
  title: 'Title',
  heading: 'Heading',
  wordCount: 'Words',
  canonical: 'Canonical',
};

export const providers: Record<CompetitorRanking['kind'], string> = {
  serp_google: 'Google',
  serp_bing: 'Bing',
  local_pack: 'Local pack',
  maps_pin: 'Maps pin',
};

export function identity({ url, variant }: CompetitorPage): string {
  return JSON.stringify([url, variant]);
}

/** Whether a page has a text that was searched for, which is trimmed and in lower case. */
export function hasPage(page: CompetitorPage, needle: string): boolean {
  const { url, variant, before, after, rankings } = page;
  const texts = [
    url,
    variant,
    ...[before, after].flatMap((snapshot) => snapshot && [snapshot.title, snapshot.h1, snapshot.canonical]),
    ...rankings.flatMap(({ query, location, kind }) => [query, location, providers[kind]]),
  ];
  return needle === '' || texts.some((text) => text?.toLowerCase().includes(needle));
}

export function observedValue(snapshot: CompetitorSnapshot, field: PageField): string | number | null {
  return field === 'heading' ? snapshot.h1 : snapshot[field];
}

/** Whether a visit got an answer other than a page, or none. */
export function hasFailed(status: number): boolean {
  return status < 200 || status >= 300;
}

const UNITS = [
  { minutes: 1440, word: 'day' },
  { minutes: 60, word: 'hour' },
  { minutes: 1, word: 'minute' },
];

/** The time between two visits. Null when it can't be told. */
export function interval(before: CompetitorSnapshot, after: CompetitorSnapshot): string | null {
  const minutes = (Date.parse(after.observedAt) - Date.parse(before.observedAt)) / 60_000;
  if (!Number.isFinite(minutes) || minutes < 0) return null;
  const unit = UNITS.find((one) => minutes >= one.minutes);
  if (!unit) return 'Less than a minute apart';
  const about = minutes % unit.minutes === 0 ? '' : 'About ';
  return `${about}${plural(Math.round(minutes / unit.minutes), unit.word)} apart`;
}

/** The latest text in three pieces: what was there before, what was edited, and again what was there before. */
export function editedSpan(before: string, after: string): [start: string, edited: string, end: string] {
  const [was, is] = [before, after].map((text) => text.split(/(\s+)/).filter(Boolean)) as [
    string[],
    string[],
  ];
  const shortest = Math.min(was.length, is.length);
  let prefix = 0;
  while (prefix < shortest && was[prefix] === is[prefix]) prefix += 1;
  let suffix = 0;
  while (prefix + suffix < shortest && was.at(-1 - suffix) === is.at(-1 - suffix)) suffix += 1;
  const end = is.length - suffix;
  return [is.slice(0, prefix).join(''), is.slice(prefix, end).join(''), is.slice(end).join('')];
}
