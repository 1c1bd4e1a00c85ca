/*
 * Joins three kinds of saved evidence, which are page checks, search shortlists and AI answers,
 * into one ordered list of competing domains. The evidence is read once for the whole site, and
 * the rows of each domain are then picked from it. Changes and omissions are counted on the whole
 * lists, before they are cut to what is sent. The number in a row is its place in the list for the
 * whole site, so it has to be given before rows are filtered or sorted.
 */
import {
  type Rival,
  type RivalAnswer,
  type RivalMonitor,
  type RivalPage,
  type RivalRank,
  rivalChanges,
} from '#shared/competitors/rival-monitor.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { timeZoneOf } from '../../sites/day-of-site.ts';
import { ownAddresses } from '../../sites/own-hosts.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { listPageChecks, MOST_PAGES_SENT, type PageChecks } from './competitor-history.ts';
import { type KnownBatches, type SavedCitations, savedCitations } from './rival-citations.ts';
import { type RivalSearch, type Shortlist, savedShortlists } from './saved-shortlists.ts';

/** A rival's pages are visited weekly, so two visits were missed by then. */
const STALE_AFTER_DAYS = 14;
const MOST_RIVALS = 25;
/**
 * Holds for each kind by itself, so a rival has at most 18 rows.
 */
const MOST_ROWS = 6;

type Rows = Pick<Rival, 'pages' | 'ranks' | 'answers'>;

/**
 * The time is passed in, and both the age of the checks and asOf are taken from it.
 */
export interface RivalMonitorRequest {
  siteUid: string;
  batches: KnownBatches;
  now: Date;
}

/** What changed for each competing domain between its two latest checks of a kind. */
export function rivalMonitor(
  stores: TaskStores,
  { siteUid, batches, now }: RivalMonitorRequest,
): RivalMonitor {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const pages = listPageChecks(stores, site);
  const shortlists = savedShortlists(workspace, siteUid);
  const citations = savedCitations(workspace, siteUid, batches);
  // Cited domains are not added here, so a source that only AI assistants name doesn't become a
  // rival. The previous shortlist counts as well, which keeps a domain that has just dropped out.
  const named = new Set([
    ...pages.map(({ domain }) => domain),
    ...shortlists.searches.flatMap(({ current, previous }) =>
      [...current.results, ...(previous?.results ?? [])].map(({ domain }) => domain),
    ),
  ]);
  const isOwn = ownAddresses(stores, site);
  const domains = [...named].filter((domain) => !isOwn(domain));
  // The index is that of the whole list: a domain with the first and fifth page gets rows 1 and 5.
  const rivals = domains.map((domain) =>
    rivalOf(
      domain,
      {
        pages: pages.flatMap((page, index) => (page.domain === domain ? pageRow(page, index + 1) : [])),
        ranks: shortlists.searches.flatMap((search, index) => rankRow(domain, search, index + 1) ?? []),
        answers: answerRows(domain, citations),
      },
      now,
    ),
  );
  // Stale rivals come last, whatever changed for them. The domain settles what is still equal, and
  // since each occurs once, the order is fixed.
  rivals.sort(
    (a, b) =>
      Number(a.stale) - Number(b.stale) ||
      b.changes - a.changes ||
      Date.parse(b.latestAt) - Date.parse(a.latestAt) ||
      (a.domain < b.domain ? -1 : 1),
  );
  // The cut comes after the sorting, so of 30 rivals the last 5 are omitted. The coverage counts
  // what was read for the site, not what is listed.
  return {
    siteUid,
    timeZone: timeZoneOf(site),
    asOf: isoUtcNow(now),
    staleAfterDays: STALE_AFTER_DAYS,
    limited: shortlists.isLimited || citations.isLimited,
    omittedDomains: Math.max(0, rivals.length - MOST_RIVALS),
    coverage: {
      pages: pages.length,
      rankChecks: shortlists.checks,
      answers: citations.answers,
      excludedAnswers: citations.excluded,
    },
    rivals: rivals.slice(0, MOST_RIVALS),
  };
}

/**
 * Needs at least one row of a page or a rank, which holds because domains are named from those
 * two. Without a time the maximum would be minus infinity, which is no valid date.
 */
function rivalOf(domain: string, all: Rows, now: Date): Rival {
  const times = [
    ...all.pages.map(({ lastCheckedAt }) => lastCheckedAt),
    ...[...all.ranks, ...all.answers].map(({ currentAt }) => currentAt),
  ];
  const latest = Math.max(...times.map((time) => Date.parse(time)));
  // Pages beyond the limit are dropped between sorting and cutting, so that they take none of the
  // six places. They still count as changes and as omitted.
  const pages = changedFirst(all.pages, (page) => ({ pages: [page] }))
    // The others have no place in the history that is sent.
    .filter(({ row }) => row <= MOST_PAGES_SENT)
    .slice(0, MOST_ROWS);
  const ranks = changedFirst(all.ranks, (rank) => ({ ranks: [rank] })).slice(0, MOST_ROWS);
  const answers = changedFirst(all.answers, (answer) => ({ answers: [answer] })).slice(0, MOST_ROWS);
  // A check of exactly 14 days ago isn't stale yet.
  return {
    domain,
    latestAt: isoUtcNow(new Date(latest)),
    stale: now.getTime() - latest > STALE_AFTER_DAYS * DAY_MS,
    changes: rivalChanges(all).changed,
    omitted: count(all) - count({ pages, ranks, answers }),
    pages,
    ranks,
    answers,
  };
}

/** Those that changed, then the others that could be compared: a first check tells the least. */
function changedFirst<Row>(rows: Row[], alone: (row: Row) => Partial<Rows>): Row[] {
  // Each row is counted as if it were the only one, and its two counts make its weight. The sort
  // is stable, so rows of equal weight keep the order in which they came.
  const weighed = rows.map((row) => {
    const { changed, compared } = rivalChanges({ pages: [], ranks: [], answers: [], ...alone(row) });
    return { row, weight: changed + compared };
  });
  return weighed.sort((a, b) => b.weight - a.weight).map(({ row }) => row);
}

function count({ pages, ranks, answers }: Rows): number {
  return pages.length + ranks.length + answers.length;
}

/**
 * Either time can be null, so the age of a rival is taken from lastCheckedAt instead.
 */
function pageRow(page: PageChecks, row: number): RivalPage {
  const { state, fields, htmlChanged, lastStatus, lastCheckedAt, before, after } = page;
  return {
    row,
    state,
    fields,
    htmlChanged,
    lastStatus,
    lastCheckedAt,
    previousAt: before?.observedAt ?? null,
    currentAt: after?.observedAt ?? null,
  };
}

/** Null when the domain stands in neither of the search's two latest shortlists. */
function rankRow(domain: string, search: RivalSearch, sample: number): RivalRank | null {
  const { kind, current, previous } = search;
  const isThere = [current, previous].some((list) =>
    list?.results.some((result) => result.domain === domain),
  );
  if (!isThere) return null;
  // A null previous has two meanings, which previousAt tells apart: with a time, there was a
  // shortlist but no known place of the domain in it.
  return {
    previousAt: previous?.observedAt ?? null,
    currentAt: current.observedAt,
    sample,
    kind,
    previous: previous && bestPosition(domain, previous),
    current: bestPosition(domain, current),
  };
}

/**
 * A domain can stand in a shortlist more than once, and places 3 and 1 give 1. The check for none
 * is needed because the minimum of nothing is infinity.
 */
function bestPosition(domain: string, { results }: Shortlist): number | null {
  const positions = results.flatMap((result) => (result.domain === domain ? (result.position ?? []) : []));
  return positions.length > 0 ? Math.min(...positions) : null;
}

function answerRows(domain: string, { prompts }: SavedCitations): RivalAnswer[] {
  return prompts.flatMap(({ engine, source, current, previous, comparable }, index) => {
    // Counts answers and not links: one answer that links to three pages of the domain adds 1.
    const citedIn = (answers: ReadonlySet<string>[]) => ({
      cited: answers.filter((domains) => domains.has(domain)).length,
      samples: answers.length,
    });
    const [was, is] = [previous && citedIn(previous.answers), citedIn(current.answers)];
    // A fall from 1 to 0 is kept, since it is a change. Only a prompt that cites the domain in
    // neither batch is skipped.
    if (is.cited === 0 && !was?.cited) return [];
    return {
      previousAt: previous?.observedAt ?? null,
      currentAt: current.observedAt,
      sample: index + 1,
      engine,
      source,
      comparable,
      previous: was,
      current: is,
    };
  });
}
