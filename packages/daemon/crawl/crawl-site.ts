/*
 * Crawls one site as a job and keeps a run record of it, from its start to a closing status and
 * summary. What the pages look like is written in batches while the crawl goes on, but the
 * findings are worked out and replaced only after it has returned. A crawl that throws therefore
 * keeps the observations made so far and leaves the earlier findings as they were. Findings from
 * earlier crawls are carried over where this one can't tell that they are gone.
 */
import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { all } from '#engine/storage/query.ts';
import {
  type CollectionRunFinish,
  finishCollectionRun,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import {
  type CrawlFindingRow,
  type FindingInput,
  foundBefore,
  replaceFindingsForKind,
} from '#engine/storage/workspace/crawl-findings.ts';
import {
  forgetOldLinks,
  type PageObservation,
  recordPageContentHash,
} from '#engine/storage/workspace/page-content-hashes.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { CrawlRunResult } from '#shared/daemon-registry/outputs/crawl.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { missingFor } from '../missing/missing.ts';
import { isOffline } from '../site-checks/own-connection.ts';
import { requireSite } from '../sites/require-site.ts';
import { requireToday } from '../sure-clock.ts';
import { type CrawledSite, Crawler } from './crawler.ts';
import { findProblems, mayStillHold } from './find-problems.ts';
import { findStarvedPages } from './find-starved-pages.ts';
import { findHiddenPages, type HiddenPage, hiddenOnPurpose } from './hidden-pages.ts';
import { readSearchedPages } from './read-searched-pages.ts';
import type { SearchedPages } from './searched-pages.ts';
import { visitRivals } from './visit-rivals.ts';

export interface CrawlRequest {
  siteUid: string;
  maxPages: number;
  maxDepth?: number | undefined;
  /** Look at the pages of its rivals too. */
  checkCompetitors?: boolean | undefined;
}

export const CRAWL_RUN = 'full_audit';
/** As many as a person looks through. */
export const PAGES_AT_ONCE = 25;
export const MOST_PAGES = 2_000;

/** After some weekly crawls that didn't see a page, what was wrong with it is let go. */
const KEPT_MS = 30 * DAY_MS;
/** Each write tells every screen to read again. */
const PAGES_A_WRITE = 50;

/** The job that reads a site's pages, and stores what they look like and what is wrong with them. */
export async function crawlSite(request: CrawlRequest, helpers: JobHelpers): Promise<CrawlRunResult> {
  const { workspace } = helpers.service.stores;
  const { siteUid } = request;
  // Comes before the run is opened, so that an error here leaves no run behind without an end.
  await requireToday(helpers.service);
  const { id: runId } = startCollectionRun(workspace, { siteUid, runKind: CRAWL_RUN });
  try {
    const crawled = await readPages(request, helpers);
    const saved = saveCrawl(crawled, runId, siteUid, workspace);
    // The site's own findings are stored by now. They stay even if reading the rivals throws,
    // although the run is then closed as failed.
    const rivals = request.checkCompetitors ? await visitRivals(siteUid, helpers) : null;
    const result = { siteUid, runId, ...saved, competitorDiffsCount: rivals?.changed ?? 0 };
    // Judged by what was allowed, not by what was read: with maxPages 2,000 a site of 40 pages
    // counts as thoroughly crawled, with 500 it doesn't.
    const isThorough = request.maxPages >= MOST_PAGES;
    const { siteUrl, missing } = crawled;
    const summary = { ...result, isThorough, siteUrl, missing, hidden: hiddenOnPurpose(crawled) };
    // The status can be 'failed' here too, when the crawl returned without having completed. The
    // job then still returns its result instead of throwing.
    finishCollectionRun(workspace, runId, { status: result.status, summary });
    return result;
  } catch (error) {
    finishCollectionRun(workspace, runId, cutShort(error, helpers));
    throw error;
  }
}

async function readPages(
  { siteUid, maxPages, maxDepth }: CrawlRequest,
  helpers: JobHelpers,
): Promise<Crawled> {
  const { service, progress } = helpers;
  const { workspace } = service.stores;
  progress({ done: 0, total: maxPages, label: 'Reading pages' });
  const searched = await readSearchedPages(siteUid, helpers);
  // Looked up after the wait for the searched pages, so that the crawl starts from the site as it
  // is now.
  const site = requireSite(workspace, { siteUid });
  const seen: PageObservation[] = [];
  const save = () => {
    // Empties the list in the same step, so that no page is written twice and the last save writes
    // only what is left over.
    const pages = seen.splice(0);
    const now = steadyTime(service.stores.control);
    joinWrites(workspace.db, () => {
      for (const page of pages) {
        recordPageContentHash(workspace, page);
        forgetOldLinks(workspace, siteUid, page.pageUrl, now);
      }
    });
  };
  const observe = (page: PageObservation) => {
    // push returns the new length, so the fiftieth page sets off a write. 120 pages are written as
    // 50, 50 and, by the save at the end, 20.
    if (seen.push(page) >= PAGES_A_WRITE) save();
  };
  // Searched pages come as paths and need the origin in front. If the site's address can't be
  // parsed, they stay bare paths.
  const home = URL.parse(site.url)?.origin ?? '';
  const crawler = new Crawler(
    site,
    { maxPages, maxDepth, searched: searched.paths.map((path) => home + path), observe },
    helpers,
  );
  try {
    const crawled = await crawler.read();
    return { ...crawled, siteUrl: site.url, searched, hidden: findHiddenPages(crawled.pages, searched) };
  } finally {
    // What was seen holds, however the crawl ends.
    save();
  }
}

type Crawled = CrawledSite & { siteUrl: string; searched: SearchedPages; hidden: HiddenPage[] };

/**
 * Stores what the crawl found and counts it for the result. Starved pages are looked for only
 * after a whole crawl, since pages that weren't read may hold the missing links.
 */
function saveCrawl(crawled: Crawled, runId: number, siteUid: string, workspace: WorkspaceStore) {
  const { outcome, pages, addresses, isWhole, missing, searched, hidden } = crawled;
  const ofRun = (findings: FindingInput[]) => findings.map((finding) => ({ ...finding, runId }));
  // A site that could not be read is as good or bad as it was.
  const before = openProblems(workspace, siteUid);
  const problems = pages.length > 0 ? ofRun(findProblems(crawled, hidden)) : [];
  const starved = isWhole ? ofRun(findStarvedPages(crawled, searched.lately)) : [];
  joinWrites(workspace.db, () => {
    if (pages.length === 0) return;
    const keyOf = ({ pageUrl, title }: FindingInput) => `${pageUrl} ${title}`;
    const found = new Set(problems.map(keyOf));
    // An earlier problem is kept if its page may be as it was, or if it wasn't found again but may
    // still hold. In the second case the key of address and title keeps a problem that is already
    // in the new list from being stored twice.
    const kept = before.filter(
      (problem) =>
        addresses.mayBeAsBefore(problem.pageUrl, isWhole) ||
        (!found.has(keyOf(problem)) && mayStillHold(problem, crawled)),
    );
    // This replaces the whole kind, so what should stay open has to be handed in again. That is
    // why the earlier problems are read before this write.
    replaceFindingsForKind(workspace, siteUid, 'crawl', [...problems, ...kept]);
    // After a partial crawl the list is empty because nobody looked, and storing it would wipe out
    // what an earlier whole crawl had found.
    if (isWhole) replaceFindingsForKind(workspace, siteUid, 'link_starvation', starved);
  });
  // An outcome other than 'completed' outweighs everything else. A completed crawl with one entry
  // in missing is 'partial'.
  const status = outcome !== 'completed' ? 'failed' : missing.length > 0 ? 'partial' : 'ok';
  return {
    status,
    outcome,
    pagesCrawled: pages.length,
    domDiffGapsCount: pages.filter(({ gap }) => gap !== null).length,
    linkStarvationCount: starved.length,
    findingsStored: problems.length + starved.length,
    redirectDuplicateCount: addresses.countRedirects(),
  } as const;
}

/**
 * What earlier crawls found, as it is stored again where this one didn't get to. Some sites have more pages than any
 * crawl reads, and nobody would ever learn that one of the others is gone.
 */
function openProblems({ db }: WorkspaceStore, siteUid: string): FindingInput[] {
  // Starved pages aren't read here, because only a whole crawl replaces them and they need no
  // carrying over.
  const rows = all<CrawlFindingRow>(
    db,
    `SELECT * FROM crawl_findings
     WHERE site_uid = :siteUid AND finding_kind = 'crawl' AND resolved_at IS NULL AND detected_at >= :since`,
    { siteUid, since: isoUtcNow(new Date(Date.now() - KEPT_MS)) },
  );
  return rows.map(foundBefore);
}

/**
 * Describes the end of a run that threw. The signal is asked first, so that an error in an aborted
 * job is put down to the job's end even if it looks like a lost connection. Other errors get no
 * interrupted_reason, only what is missing because of them.
 */
function cutShort(error: unknown, { signal }: JobHelpers): CollectionRunFinish {
  const missing = [missingFor(error)];
  if (signal.aborted) return { status: 'failed', summary: { missing, interrupted_reason: 'job_ended' } };
  if (isOffline(error)) return { status: 'failed', summary: { missing, interrupted_reason: 'offline' } };
  return { status: 'failed', summary: { missing } };
}
