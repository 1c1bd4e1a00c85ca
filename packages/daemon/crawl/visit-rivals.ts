import { type FindingInput, replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import type { CompetitorPage } from '#shared/competitors/competitor-history.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { isOnline, offline } from '../site-checks/own-connection.ts';
import { answerText, type HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { CrawlerRules } from '../sources/web/crawler-rules.ts';
import { isPage } from '../sources/web/is-page.ts';
import { fingerprintOf, wordsOf } from '../sources/web/read-content.ts';
import { readPageAside } from '../sources/web/read-page-aside.ts';
import { visitPage } from '../sources/web/request-page.ts';
import { visitHosts } from '../sources/web/visit-hosts.ts';

export interface RivalVisits {
  checked: number;
  changed: number;
}

interface Visit {
  status: number;
  /** Null when there was no page. */
  page: HttpAnswer | null;
}

/** Looks at the pages that stand beside a site in its searches, and stores what they look like and which changed. */
export async function visitRivals(siteUid: string, helpers: JobHelpers): Promise<RivalVisits> {
  const { service, signal, safePoint } = helpers;
  const { workspace } = service.stores;
  const began = isoUtcNow();
  const addresses = await service.storeWork.read('rivalPages', siteUid);
  const rules = new CrawlerRules(service.http, signal);
  let checked = 0;
  await visitHosts(addresses, rules, signal, async (address) => {
    safePoint();
    const visit = await visitRival(address, rules, helpers);
    if (!visit) return;
    await save(siteUid, address, visit, helpers);
    checked += 1;
  });
  if (checked === 0) return { checked, changed: 0 };
  const { pages } = await service.storeWork.read('competitorHistory', siteUid);
  const changed = pages.filter((page) => page.state === 'changed' && page.lastCheckedAt >= began);
  replaceFindingsForKind(workspace, siteUid, 'competitor_diff', findingsOf(changed));
  return { checked, changed: changed.filter(({ after }) => after!.observedAt >= began).length };
}

/** Null for a page that is to be left alone. Throws when this computer is offline, which says nothing about the page. */
async function visitRival(
  address: string,
  rules: CrawlerRules,
  { service, signal }: JobHelpers,
): Promise<Visit | null> {
  try {
    const answer = await visitPage(service.http, rules, address, signal);
    if (!answer) return null;
    const { status } = answer;
    if (isPage(answer)) return { status, page: answer };
    // A file has no title or heading to compare.
    return status >= 200 && status < 300 ? null : { status, page: null };
  } catch (error) {
    if (!(error instanceof HttpFailure)) throw error;
    if (error.reason === 'blocked_by_guard') return null;
    if (!(await isOnline(service, signal))) throw offline();
    return { status: 0, page: null };
  }
}

async function save(
  siteUid: string,
  pageUrl: string,
  { status, page }: Visit,
  { service }: JobHelpers,
): Promise<void> {
  const content = page && (await readPageAside(service, answerText(page), page.url));
  recordPageContentHash(service.stores.workspace, {
    siteUid,
    pageUrl,
    httpStatus: status,
    rawHtmlSha256: fingerprintOf(page?.body ?? ''),
    subject: 'competitor',
    ...(content && {
      title: content.title,
      h1: content.h1,
      canonicalUrl: content.canonical,
      wordCount: wordsOf(content).length,
      rawVisibleTextSha256: fingerprintOf(content.text),
    }),
  });
}

const WORDS: Record<CompetitorPage['fields'][number], string> = {
  title: 'title',
  heading: 'heading',
  wordCount: 'length',
  canonical: 'canonical address',
};

/** One for each address as it is shown, since the Inbox knows a page by it. */
function findingsOf(changed: readonly CompetitorPage[]): FindingInput[] {
  const byAddress = new Map(changed.map((page) => [page.url, page]));
  return [...byAddress.values()].map(({ url, domain, path, fields, before, after }) => ({
    pageUrl: url,
    severity: isNews(fields, before!.wordCount, after!.wordCount) ? 'medium' : 'low',
    title: `${domain} changed ${path === '/' ? 'its home page' : path}`,
    detail: `Changed since the visit before: ${fields.map((field) => WORDS[field]).join(', ')}.`,
    evidence: { fields },
    detectedAt: after!.observedAt,
  }));
}

/** A few words more or less are often a date or a new review. */
function isNews(fields: CompetitorPage['fields'], was: number | null, is: number | null): boolean {
  if (fields.includes('title') || fields.includes('heading')) return true;
  return was !== null && is !== null && Math.abs(is - was) * 10 >= Math.max(was, is);
}
