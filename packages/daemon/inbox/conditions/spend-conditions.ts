/*
 * Raises conditions from the spend store: a single one for all submitted tasks whose results can
 * still be collected, and one for each listed estimate. The holds are read once into a map by
 * ledger id, where each estimate then looks up its own. With a hold the request is shown as
 * waiting until that time, without one as possibly charged. Both queries go by the caller's time,
 * so they agree on what has expired.
 */
import { all, get } from '#engine/storage/query.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import { listSpendEstimates, type SpendEstimateRow } from '#engine/storage/spend/spend-estimates.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { spendRequestLabel } from '#shared/spend-request-label.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';

/** The longest that the provider takes over a queued task. */
const FINISHED_AFTER_MS = 45 * MINUTE_MS;

/** Paid results that wait to be collected, and requests that may have been paid for nothing. */
export function spendConditions(
  spend: DfsStore,
  sites: ReadonlyMap<string, SiteRow>,
  now: Date,
): Condition[] {
  const holds = liveHolds(spend, isoUtcNow(now));
  // A request whose site isn't in the map still gets its condition, only without a site.
  const requests = listSpendEstimates(spend).map((request) => {
    const site = sites.get(request.site_uid ?? '') ?? null;
    return doubtfulRequest(request, site, holds.get(request.id) ?? null);
  });
  return [...waitingResults(spend, now), ...requests];
}

function waitingResults({ db }: DfsStore, now: Date): Condition[] {
  // Tasks sent within the last 45 minutes are left out, as they may still be in work: at 12:00 one
  // sent at 11:14 counts and one sent at 11:15 doesn't. A task dated later than now falls outside
  // the range too, and so counts. An aggregate without grouping gives one row even when nothing
  // matches, so the result is there.
  const { tasks, expires, latest } = get<{ tasks: number; expires: string; latest: string }>(
    db,
    `SELECT count(*) AS tasks, min(receipt_expires_at) AS expires, max(submitted_at) AS latest
     FROM dfs_pending_tasks
     WHERE status = 'submitted' AND receipt_expires_at > :now
       AND submitted_at NOT BETWEEN :finishedSince AND :now`,
    { now: isoUtcNow(now), finishedSince: isoUtcNow(new Date(now.getTime() - FINISHED_AFTER_MS)) },
  )!;
  // This has to come before the dates are used: without tasks the minimum and maximum are null,
  // whatever the type says.
  if (tasks === 0) return [];
  const until = plainDateTime(expires, { timeZone: workspaceTimeZone() });
  return [
    condition(null, {
      id: 'pending-receipts',
      kind: 'pending_receipts',
      severity: 'medium',
      title: plural(tasks, 'paid result is waiting', 'paid results are waiting'),
      detail: `What isn't collected by ${until} is lost, though it is paid for.`,
      due_date: expires,
      occurrence: ongoing(tasks, latest),
      focus: inboxFocus.spend,
    }),
  ];
}

/** While a live request is held it isn't sent again. After that its estimate still counts. */
function doubtfulRequest(
  request: SpendEstimateRow,
  site: SiteRow | null,
  heldUntil: string | null,
): Condition {
  const timeZone = workspaceTimeZone();
  // Amounts are stored in millionths of a dollar, so 12,345 becomes US$0.0123.
  const cost = `US$${(request.estimated_micros / 1_000_000).toFixed(4)}`;
  const about = {
    id: `spend:${request.id}`,
    detail: `${spendRequestLabel(request)}, sent on ${plainDateTime(request.ts_utc, { timeZone })}. It counts as ${cost}.`,
    focus: inboxFocus.spend,
  };
  if (heldUntil === null) {
    const title = 'A DataForSEO request may have been charged';
    return condition(site, { ...about, kind: 'spend_estimate', severity: 'medium', title });
  }
  return condition(site, {
    ...about,
    kind: 'live_hold',
    severity: 'info',
    title: `A live DataForSEO request is on hold until ${plainDateTime(heldUntil, { timeZone })}`,
    due_date: heldUntil,
  });
}

/** Until when a live request without an answer isn't sent again, by the ledger's row. */
function liveHolds({ db }: DfsStore, now: string): Map<number, string> {
  // The ledger id comes from the matching intent, or else from the task id itself: in
  // ambiguous:live:42 the prefix takes 15 characters, so reading starts at the 16th and gives 42.
  // The colon after the intent id in the comparison keeps an id from matching a longer one that
  // begins with it. The left join keeps tasks that have no intent. Where several tasks share a
  // ledger row, the latest expiry holds.
  const holds = all<{ ledger_id: number; held_until: string }>(
    db,
    `SELECT coalesce(intent.ledger_id, CAST(substr(task_id, length('ambiguous:live:') + 1) AS INTEGER)) AS ledger_id,
       max(receipt_expires_at) AS held_until
     FROM dfs_pending_tasks AS task
     LEFT JOIN dfs_dispatch_intents AS intent
       ON mode = 'live' AND task_id GLOB 'intent:*' AND instr(task_id, 'intent:' || intent_id || ':') = 1
     WHERE status = 'ambiguous' AND receipt_expires_at > :now
       AND (task_id GLOB 'ambiguous:live:*' OR intent_id IS NOT NULL)
     GROUP BY 1`,
    { now },
  );
  return new Map(holds.map(({ ledger_id, held_until }) => [ledger_id, held_until]));
}
