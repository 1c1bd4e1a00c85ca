import type { AnswerCounts, HistoryEvent, HistorySignals } from '#shared/history/history-signals.ts';
import type { HistoryDay, HistoryPeriod } from '#shared/history/site-history.ts';
import { sumOf } from '#shared/sum.ts';
import type { Known } from '#shared/timeline/known-values.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { isChange } from '../signals/event-names.ts';

/** What was seen of a site on each day, and how a day is drawn. */

export type Lane = 'clicks' | 'health' | 'rank' | 'mentions' | 'citations' | 'changes';

/** Answers in which something was found, of those that were looked through for it */
export interface AssessedSample {
  hits: number;
  total: number;
}

export interface Observation {
  day: HistoryDay;
  answers: HistorySignals['dailyAi'];
  /** Null when nothing was looked through. */
  mentions: AssessedSample | null;
  citations: AssessedSample | null;
  checks: HistoryEvent[];
  rankings: HistoryEvent[];
  changes: HistoryEvent[];
  /** Null is no reading, never zero. */
  values: Readonly<Record<Lane, Known>>;
}

export type TimelineMark = 'gap' | 'zero' | 'bar' | 'change' | 'reading';

export const lanes: readonly { key: Lane; label: string }[] = [
  { key: 'clicks', label: 'Google clicks' },
  { key: 'health', label: 'Site checks' },
  { key: 'rank', label: 'Rank checks' },
  { key: 'mentions', label: 'AI mentions' },
  { key: 'citations', label: 'AI citations' },
  { key: 'changes', label: 'Releases & edits' },
];

/** The smallest bar, in percent, so that one click among hundreds is still seen */
const LEAST_HEIGHT = 12;

export function observations({ daily, signals }: Pick<HistoryPeriod, 'daily' | 'signals'>): Observation[] {
  const answersByDay = Map.groupBy(signals.dailyAi, ({ date }) => date);
  const eventsByDay = Map.groupBy(signals.events, ({ date }) => date);
  return daily.map((day) => {
    const answers = answersByDay.get(day.date) ?? [];
    const events = eventsByDay.get(day.date) ?? [];
    const mentions = assessedSamples(answers, 'mentions');
    const citations = assessedSamples(answers, 'citations');
    const checks = events.filter(({ kind }) => kind === 'health' || kind === 'crawl');
    const rankings = events.filter(({ kind }) => kind === 'rank');
    const changes = events.filter(isChange);
    const values = {
      clicks: day.clicks,
      health: checks.length || null,
      rank: rankings.length || null,
      mentions: mentions?.hits ?? null,
      citations: citations?.hits ?? null,
      changes: changes.length || null,
    };
    return { day, answers, mentions, citations, checks, rankings, changes, values };
  });
}

export function assessedSamples(
  answers: readonly AnswerCounts[],
  key: 'mentions' | 'citations',
): AssessedSample | null {
  const assessed = answers.filter((row) => row[key] !== null && row.samples > 0);
  const total = sumOf(assessed, (row) => row[`${key}Assessed`]);
  return total === 0 ? null : { hits: sumOf(assessed, (row) => row[key]!), total };
}

export function sampleText(sample: AssessedSample | null): string {
  return sample ? `${formatInt(sample.hits)} of ${formatInt(sample.total)}` : 'unassessed';
}

export function timelineMark(lane: Lane, value: Known): TimelineMark {
  if (value === null) return 'gap';
  if (value === 0) return 'zero';
  return lane === 'clicks' ? 'bar' : lane === 'changes' ? 'change' : 'reading';
}

/** In percent of its cell. The peak is that of the period. */
export function barHeight(clicks: number, peak: number): number {
  return Math.max(LEAST_HEIGHT, (100 * clicks) / peak);
}

/** A day for those who don't see the drawing */
export function reading({ day, mentions, citations, checks, rankings, changes }: Observation): string {
  return [
    formatCalendarDate(day.date),
    day.clicks === null ? 'No Google figures' : plural(day.clicks, 'Google click'),
    `Mentions ${sampleText(mentions)}`,
    `Citations ${sampleText(citations)}`,
    ...[...checks, ...rankings, ...changes].map(({ label }) => label),
  ].join('. ');
}

/** The last day with more than clicks, or else the last day. */
export function firstShownDay(days: readonly Observation[]): number {
  const last = days.findLastIndex(
    ({ answers, checks, rankings, changes }) =>
      answers.length + checks.length + rankings.length + changes.length > 0,
  );
  return last === -1 ? days.length - 1 : last;
}
