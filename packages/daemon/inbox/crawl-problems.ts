/*
 * Gives each crawl problem its meaning, its worst pages and a target. The conditions arrive with
 * only a rule in their focus and a number of pages as their occurrence. One query fetches the
 * worst open findings of all sites and rules, and each problem then picks its own by site and
 * rule. How many pages each may list depends on how many problems share the answer.
 */
import { all } from '#engine/storage/query.ts';
import { CRAWL_RULE, severityRank } from '#engine/storage/schema/triage-conditions.ts';
import type { CrawlFindingRow } from '#engine/storage/workspace/crawl-findings.ts';
import { cutText } from '#shared/cut-text.ts';
import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { Condition } from '../conditions/condition.ts';
import { placeOf } from '../conditions/place-of.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { untilWritten } from './until-written.ts';

type PageFinding = Pick<CrawlFindingRow, 'page_url' | 'severity' | 'title' | 'detail'>;
type Page = NonNullable<TriageItem['group']>['pages'][number];

/** Pages in one answer. With all their addresses and notes they stay well below the 8 MiB it may have. */
const MOST_PAGES = 5_000;
const MOST_PAGES_EACH = 200;
const LONGEST_NOTE = 300;
const PAGES_NAMED = 3;
const CRAWL_FOCUS = 'crawl:';

/**
 * A focus of null makes the optional call undefined, which the comparison turns into false.
 */
export function isCrawlProblem({ kind, focus }: Condition): boolean {
  return kind === 'crawl_issue' && focus?.startsWith(CRAWL_FOCUS) === true;
}

/** Puts the problem itself in place of its number of pages, and lists them, the worst first. */
export function describeCrawlProblems(stores: TaskStores, problems: Condition[]): Condition[] {
  if (problems.length === 0) return problems;
  // Few problems get 200 pages each, and many share the 5,000: with 100 problems each gets 50.
  // Rounding up leaves at least one page to each, which the description needs.
  const limit = Math.min(MOST_PAGES_EACH, Math.ceil(MOST_PAGES / problems.length));
  // The limit is handed over beside the name because the lists differ by it.
  const found = untilWritten(stores, 'worst pages', String(limit), () => worstPages(stores, limit));
  return problems.map((problem) => {
    const rule = problem.focus!.slice(CRAWL_FOCUS.length);
    const findings = found.get(`${problem.site_uid} ${rule}`);
    // A problem without open findings goes back unchanged.
    return findings ? described(problem, rule, findings) : problem;
  });
}

/** The worst pages by site and rule. One pass over all, since those of one rule don't lie together. */
function worstPages({ workspace: { db } }: TaskStores, limit: number): Map<string, PageFinding[]> {
  // The first step reads only what ranking needs. Titles and details are joined afterwards by
  // rowid, for just the rows within the limit. Equal severities go by address, so the order is
  // stable.
  const findings = all<PageFinding & { site_uid: string; rule: string }>(
    db,
    `WITH open AS MATERIALIZED (
       SELECT rowid AS finding, site_uid, ${CRAWL_RULE} AS rule, ${severityRank('severity')} AS urgency, page_url
       FROM crawl_findings WHERE finding_kind = 'crawl' AND resolved_at IS NULL
     ), placed AS (
       SELECT finding, rule, row_number() OVER (
         PARTITION BY site_uid, rule ORDER BY urgency DESC, page_url
       ) AS place
       FROM open
     )
     SELECT site_uid, rule, page_url, severity, title, detail
     FROM placed JOIN crawl_findings ON crawl_findings.rowid = finding
     WHERE place <= :limit ORDER BY place`,
    { limit },
  );
  // Grouping keeps the order of the rows, which are sorted by place, so each list begins with its
  // worst finding.
  return Map.groupBy(findings, ({ site_uid, rule }) => `${site_uid} ${rule}`);
}

function described(problem: Condition, rule: string, findings: PageFinding[]): Condition {
  // A group holds at least one finding, or it wouldn't be in the map.
  const [worst] = findings as [PageFinding];
  // The full number comes from the condition, as the findings were cut at the limit.
  const pageCount = Number(problem.occurrence);
  const meaning = worst.title.replace(/^\[[^\]]+\]\s*/, '');
  // One shared detail is told once for the whole problem, and the pages then carry no notes.
  const isSameEverywhere = findings.every(({ detail }) => detail === worst.detail);
  const pages = new Map<string, Page>();
  for (const { page_url: url, severity, detail } of findings) {
    const note = isSameEverywhere ? null : cutText(detail, LONGEST_NOTE);
    // A page can have several findings under one rule. The first is its worst, so later ones are
    // passed over.
    if (!pages.has(url)) pages.set(url, { url, severity: severity === 'low' ? 'info' : severity, note });
  }
  return {
    ...problem,
    title: pageCount === 1 ? meaning : `${meaning} (${pageCount} pages)`,
    detail: detailOf(worst, [...pages.values()], pageCount),
    group: { rule, meaning, pageCount, pages: [...pages.values()] },
    target: placeOf(problem.kind, problem.site_uid, inboxFocus.finding(worst.title, worst.page_url)),
  };
}

/** What was found, where it is the same on all of them; otherwise on which. */
function detailOf({ page_url: url, detail }: PageFinding, pages: Page[], pageCount: number): string {
  if (pageCount === 1) return detail ? `${url}: ${detail}` : url;
  if (pages.every(({ note }) => note === null)) return detail;
  // Of 12 pages the first three are named, as in “On /a, /b, /c and 9 more.” An address that can't
  // be parsed is given whole.
  const named = pages.slice(0, PAGES_NAMED).map((page) => parsePageUrl(page.url)?.path ?? page.url);
  const left = pageCount - named.length;
  return `On ${named.join(', ')}${left > 0 ? ` and ${left} more` : ''}.`;
}
