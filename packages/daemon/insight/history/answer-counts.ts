import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import {
  IS_CACHED,
  type VisibilityObservationRow,
} from '#engine/storage/workspace/visibility-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { AnswerCounts, HistorySignals } from '#shared/history/history-signals.ts';
import type { Period } from '#shared/history/periods.ts';
import { textsIn } from '#shared/texts-in.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

type Row = Pick<
  VisibilityObservationRow,
  'engine' | 'source' | 'mentioned' | 'cited' | 'citations_json' | 'location_code' | 'observed_at'
> & { is_cached: 0 | 1 };

type Answer = Omit<Row, 'citations_json'> & { date: string; citations: string[] };

/** What AI assistants were asked about a site in some days: by engine and source, in all and day by day. */
export function answerCounts(
  workspace: WorkspaceStore,
  site: SiteRow,
  period: Period,
): Pick<HistorySignals, 'ai' | 'dailyAi'> {
  const answers = listAnswers(workspace, site, period);
  const ofDays = [...Map.groupBy(answers, ({ date }) => date)];
  return {
    ai: byEngine(answers),
    dailyAi: ofDays.flatMap(([date, ofDay]) => byEngine(ofDay).map((counts) => ({ ...counts, date }))),
  };
}

function byEngine(answers: readonly Answer[]): AnswerCounts[] {
  return [...Map.groupBy(answers, ({ engine, source }) => `${engine} ${source}`).values()].map(countAnswers);
}

function countAnswers(answers: readonly Answer[]): AnswerCounts {
  const { engine, source } = answers[0]!;
  const fresh = answers.filter((answer) => !answer.is_cached);
  const mentions = judged(fresh.map(({ mentioned }) => mentioned));
  const citations = judged(fresh.map(wasCited));
  return {
    engine,
    source,
    latestDate: answers.at(-1)!.date,
    samples: fresh.length,
    mentions: mentions.count,
    mentionsAssessed: mentions.assessed,
    citations: citations.count,
    citationsAssessed: citations.assessed,
    sourceDomains: new Set(fresh.flatMap(citedDomains)).size,
    cached: answers.length - fresh.length,
    // Answers differ from place to place, so without one there is nothing to compare them with.
    unverified: fresh.filter(({ location_code }) => location_code === null).length,
  };
}

function judged(flags: readonly (0 | 1 | null)[]): { count: number | null; assessed: number } {
  const assessed = flags.filter((flag) => flag !== null);
  return {
    count: assessed.length > 0 ? assessed.filter(Boolean).length : null,
    assessed: assessed.length,
  };
}

/** An answer that nobody looked through for the business, and that names no source, wasn't judged for links either. */
function wasCited({ mentioned, cited, citations }: Answer): 0 | 1 | null {
  return mentioned === null && cited === 0 && citations.length === 0 ? null : cited;
}

function citedDomains({ citations }: Answer): string[] {
  return citations.map(normalizeDomain).filter((domain) => domain !== '');
}

/** Oldest first. */
function listAnswers({ db }: WorkspaceStore, site: SiteRow, { startDate, endDate }: Period): Answer[] {
  const rows = all<Row>(
    db,
    `SELECT * FROM (
       SELECT engine, source, mentioned, cited, citations_json, location_code, observed_at, ${IS_CACHED}
       FROM visibility_observations WHERE site_uid = :siteUid
     )
     -- A day of the site can begin before that of UTC, and end after it.
     WHERE observed_at >= :from AND observed_at < :to
     ORDER BY observed_at, engine, source`,
    { siteUid: site.site_uid, from: addDays(startDate, -1), to: addDays(endDate, 2) },
  );
  return rows
    .map(({ citations_json, ...row }) => ({
      ...row,
      date: dayOfSite(site, new Date(row.observed_at)),
      citations: textsIn(JSON.parse(citations_json)),
    }))
    .filter(({ date }) => date >= startDate && date <= endDate);
}
