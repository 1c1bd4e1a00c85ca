import { all, get } from '#engine/storage/query.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteFetchRow, SiteFetchTarget } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { TURNED_AWAY } from '../../sources/web/is-page.ts';
import { alertInboxKey, alertKey } from '../alert-key.ts';
import type { AlertCondition, Judgement } from './judgement.ts';

/** The recent fetches of one address, newest first. There is at least one. */
export interface FetchedFile {
  url: string;
  latest: SiteFetchRow;
  fetches: SiteFetchRow[];
  /** The version that the owner knows. */
  baseline: SiteFetchRow | null;
}

/** Something that can be wrong with a file. */
export interface FileTest extends Pick<AlertCondition, 'kind' | 'subject' | 'severity'> {
  /** What a fetch shows of it: false when all is well, null when it doesn't tell. */
  find: (fetch: SiteFetchRow) => FileProblem | false | null;
}

export type FileProblem = Pick<AlertCondition, 'headline' | 'summary' | 'evidence'>;

const RECENT_MS = 2 * DAY_MS;
/** Two looks count as two only this far apart: a site may be out of order while it is being changed. */
const APART_MS = 10 * MINUTE_MS;

export function recentFetches(
  { db }: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  target: SiteFetchTarget,
  now: Date,
): SiteFetchRow[] {
  return all(
    db,
    `SELECT * FROM site_fetches WHERE site_uid = :siteUid AND target = :target AND fetched_at > :since
     ORDER BY fetched_at DESC, id DESC`,
    { siteUid, target, since: isoUtcNow(new Date(now.getTime() - RECENT_MS)) },
  );
}

export function baselineOf(
  { db }: WorkspaceStore,
  { site_uid: siteUid, target, url }: SiteFetchRow,
): SiteFetchRow | null {
  return get(
    db,
    `SELECT * FROM site_fetches
     WHERE site_uid = :siteUid AND target = :target AND url = :url AND is_baseline = 1 ORDER BY id DESC LIMIT 1`,
    { siteUid, target, url },
  );
}

/** Raises what the latest fetch shows, once another one a while before it showed the same. */
export function judgeFile(
  { latest, fetches }: Pick<FetchedFile, 'latest' | 'fetches'>,
  tests: FileTest[],
  open: readonly AlertRow[],
): Required<Pick<Judgement, 'conditions' | 'undecided' | 'quiet'>> {
  const judged = { conditions: [], undecided: [], quiet: [] } as ReturnType<typeof judgeFile>;
  for (const { find, ...test } of tests) {
    const key = alertKey(test.kind, latest.site_uid, test.subject);
    const hasAlert = open.some((alert) => alert.alert_key === key);
    const found = find(latest);
    if (found === null) judged.undecided = [...judged.undecided, key];
    if (!found) continue;
    if (hasAlert || wasSeenBefore(fetches, find)) judged.conditions.push({ ...test, ...found });
    else {
      const text = `${found.summary} It is looked at again before it counts.`;
      judged.quiet.push({ code: 'seen_once', subject: test.kind, text });
    }
  }
  return judged;
}

/** Whether the owner has put the alert's entry aside, and so knows what it is about. */
export function isAccepted({ db }: WorkspaceStore, { alert_key, opened_at }: AlertRow): boolean {
  const decision = get(
    db,
    `SELECT 1 FROM inbox_decisions
     WHERE entry_key = :entryKey AND decision = 'dismissed' AND decided_at >= :openedAt`,
    { entryKey: alertInboxKey(alert_key), openedAt: opened_at },
  );
  return decision !== null;
}

export function isGone({ http_status: status }: SiteFetchRow): boolean {
  return status === 404 || status === 410;
}

/** Whether the site turned the check away, which says nothing of what others get. */
export function isTurnedAway({
  http_status: status,
  error,
}: Pick<SiteFetchRow, 'http_status'> & { error?: string | null }): boolean {
  // Some sites do it with HTTP 200.
  return error === 'turned_away' || (status !== null && TURNED_AWAY.includes(status));
}

/** How a fetch that got no file ended, as part of a sentence. */
export function failureOf({ http_status: status, error }: SiteFetchRow): string {
  return status === null
    ? `gives no answer (${(error ?? 'unknown').replaceAll('_', ' ')})`
    : `answers with HTTP ${status}`;
}

function wasSeenBefore(fetches: SiteFetchRow[], find: FileTest['find']): boolean {
  const latest = Date.parse(fetches[0]!.fetched_at);
  for (const fetch of fetches) {
    if (!find(fetch)) return false;
    if (latest - Date.parse(fetch.fetched_at) >= APART_MS) return true;
  }
  return false;
}
