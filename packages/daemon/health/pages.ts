/*
 * Judges a site's pages from what is stored: whether search engines may list the home page, and
 * how the last full crawl went. The indexing verdict also needs the finished result of the home
 * page check, so that one has to be worked out first. The crawl verdict takes the newest finished
 * run and falls back on older ones only to date the last success.
 */
import { all, get } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { type CollectionRunRow, getLatestFinishedRun } from '#engine/storage/workspace/collection-runs.ts';
import { IS_OPEN_OF_CRAWL } from '#engine/storage/workspace/crawl-findings.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { plural } from '#shared/plain-number.ts';
import { readMissing } from '../missing/missing.ts';
import type { Stored } from '../service-context.ts';
import { latestIndexing } from '../site-checks/indexing.ts';
import { isOfPresentAddress } from '../sites/present-address.ts';
import type { CheckResult } from './health-check.ts';

/** Whether search engines may list the home page. */
export function indexable({ stores }: Stored, site: SiteRow, home: CheckResult): CheckResult {
  const latest = latestIndexing(stores.workspace, site.site_uid);
  if (!latest) return { state: 'unknown', detail: 'It has not been looked at yet.' };
  const { isAllowed, detail, at } = latest;
  // The attempt takes the time of the home page check if there is one, while the success keeps the
  // time of the indexing look itself, so the two can differ.
  const times = { lastAttemptAt: home.lastAttemptAt ?? at, lastSuccessAt: at };
  // Has to come before the stored answer is used: even an isAllowed of true is set aside while the
  // site is down.
  if (home.state === 'stopped') {
    return { ...times, state: 'unknown', detail: "It can't be told while the site doesn't answer." };
  }
  // That the home page turned the check away is said by the check of whether it answers.
  const isUnseen = isAllowed === null && home.state !== 'ok';
  // A clear no gives attention whatever the home page did. With isAllowed null, a home page in
  // attention gives unknown, but one that is ok gives attention, since the page was there to be
  // read.
  return { ...times, state: isAllowed ? 'ok' : isUnseen ? 'unknown' : 'attention', detail };
}

/** How the last crawl of all of a site's pages went. */
export function crawl({ stores }: Stored, site: SiteRow): CheckResult {
  const latest = getLatestFinishedRun(stores.workspace, site.site_uid, 'full_audit');
  // A run of another address counts as no run, so a site that has moved is unknown until its new
  // address is crawled.
  if (!latest || !isOfPresentAddress(latest, site))
    return { state: 'unknown', detail: 'The pages of the site have not been crawled yet.' };
  const { status, finished_at: lastAttemptAt } = latest;
  const { missing, interrupted_reason } = safeJsonObject(latest.summary_json);
  const why = readMissing(missing).map(({ text }) => text);
  if (status === 'failed') {
    const times = { lastAttemptAt, lastSuccessAt: lastCrawledAt(stores, site) };
    // An interruption says nothing about the site, so it is unknown and not attention, and the
    // reasons in why are left out.
    return interrupted_reason
      ? { ...times, state: 'unknown', detail: 'The last crawl was cut short.' }
      : { ...times, state: 'attention', detail: ['The last crawl failed.', ...why].join(' ') };
  }
  // Gaps and open findings only show in the detail. The state stays ok, so they don't weigh on the
  // site's verdict through this check.
  const outcome = status === 'ok' ? 'went through' : 'has gaps';
  // A count without GROUP BY gives one row even when nothing matches, which is why the result can
  // be asserted.
  const { findings } = get<{ findings: number }>(
    stores.workspace.db,
    `SELECT count(*) AS findings FROM crawl_findings
     WHERE site_uid = :siteUid AND ${IS_OPEN_OF_CRAWL}`,
    { siteUid: site.site_uid },
  )!;
  const detail = `The last crawl ${outcome}${findings > 0 ? `, with ${plural(findings, 'finding')}` : ''}.`;
  return { state: 'ok', detail: [detail, ...why].join(' '), lastAttemptAt, lastSuccessAt: lastAttemptAt };
}

/** When a crawl last brought something from the site's present address. */
function lastCrawledAt({ workspace }: Stored['stores'], site: SiteRow): string | null {
  const crawls = all<CollectionRunRow>(
    workspace.db,
    `SELECT * FROM collection_runs
     WHERE site_uid = :siteUid AND run_kind = 'full_audit' AND status IN ('ok', 'partial')
     ORDER BY finished_at DESC`,
    { siteUid: site.site_uid },
  );
  // The address is compared here and not in the query, so the first match in the newest-first list
  // is the latest success.
  return crawls.find((each) => isOfPresentAddress(each, site))?.finished_at ?? null;
}
