import type { NetworkProbeRow } from '#engine/storage/workspace/network-probes.ts';
import type { SiteCheckRow } from '#engine/storage/workspace/site-checks.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { latestLook } from '../prospects/free-look.ts';
import { TURNED_AWAY } from '../sources/web/is-page.ts';
import type { CheckResult } from './health-check.ts';

/** A site that answered this shortly before a failed check may have missed just that one. */
const BRIEFLY_MS = 10 * MINUTE_MS;
/** How far from a failed check the look at this computer's own connection may lie. */
const SAME_TIME_MS = 5 * MINUTE_MS;

type LatestCheck = Pick<SiteCheckRow, 'outcome' | 'http_status' | 'final_url' | 'detail' | 'checked_at'> & {
  last_ok_at: string | null;
};

/** Whether a site's home page answered when it was last asked. */
export function answering(
  site: SiteRow,
  latest: LatestCheck | undefined,
  probe: NetworkProbeRow | null,
): CheckResult {
  if (!latest) return { state: 'unknown', detail: 'The home page has not been checked yet.' };
  const times = { lastAttemptAt: latest.checked_at, lastSuccessAt: latest.last_ok_at };
  return { ...times, ...judge(site, latest, probe) };
}

/** What a prospect's last audit was answered: nobody watches its site. */
export function answerToAudit(workspace: WorkspaceStore, { site_uid }: SiteRow): LatestCheck | undefined {
  const look = latestLook(workspace, site_uid);
  if (!look || look.httpStatus === null) return undefined;
  const { httpStatus, at } = look;
  const isThere = httpStatus < 300;
  return {
    outcome: isThere ? 'ok' : 'http_status',
    http_status: httpStatus,
    final_url: null,
    detail: null,
    checked_at: at,
    last_ok_at: isThere ? at : null,
  };
}

function judge(
  site: SiteRow,
  { outcome, http_status: status, final_url, detail, checked_at, last_ok_at }: LatestCheck,
  probe: NetworkProbeRow | null,
): CheckResult {
  if (outcome === 'ok') return { state: 'ok', detail: `The home page answers${elsewhere(site, final_url)}.` };
  if (status !== null && status < 500) {
    const detail = TURNED_AWAY.includes(status)
      ? `The site turned the check away (HTTP ${status}). Visitors may get in all the same.`
      : `The home page answers with HTTP ${status}.`;
    return { state: 'attention', detail };
  }
  const since = (other: string) => Math.abs(Date.parse(checked_at) - Date.parse(other));
  if (status === null && probe?.ok === 0 && since(probe.checked_at) < SAME_TIME_MS) {
    return { state: 'unknown', detail: 'This computer was offline when the site was last checked.' };
  }
  return {
    state: last_ok_at !== null && since(last_ok_at) < BRIEFLY_MS ? 'attention' : 'stopped',
    detail:
      status === null
        ? (detail ?? `The home page could not be reached (${outcome}).`)
        : `The site is out of order: it answers with HTTP ${status}.`,
  };
}

/** Where visitors end up, if that is another host. */
function elsewhere({ url }: SiteRow, finalUrl: string | null): string {
  const host = finalUrl && URL.parse(finalUrl)?.host;
  return host && host !== URL.parse(url)?.host ? `, and leads to ${host}` : '';
}
