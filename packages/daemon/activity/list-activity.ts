/*
 * Reads the activity log for display, optionally for one site or one status. SQL derives the
 * status of each event from its payload or kind, filters on that and returns the newest rows. Each
 * payload is then parsed, gives the event its domain, and is scrubbed before it leaves as JSON
 * text.
 */
import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ActivityEvent } from '#shared/daemon-registry/outputs/activity.ts';
import { scrubbed } from './scrubbed.ts';

interface EventRow {
  id: number;
  ts: string;
  actor: string;
  toolOrAction: string;
  siteUid: string | null;
  status: ActivityEvent['status'];
  summary: string;
  payload: string;
}

/**
 * The cap on what a caller may ask for: a limit of 5,000 becomes 1,000.
 */
const MOST_EVENTS = 1_000;

/** What agents and the owner did, newest first. */
export function listActivity(
  { db }: WorkspaceStore,
  { siteUid, status, limit = 100 }: DaemonInput<'activity.list'> = {},
): ActivityEvent[] {
  // The inner query works out the status first, so that the filter sees the derived value. A
  // payload with an unknown status falls back on the event's kind. A filter that is null lets
  // every row through, and an empty siteUid counts as null.
  const rows = all<EventRow>(
    db,
    `SELECT * FROM (
       SELECT id, created_at AS ts, actor_id AS actor, ifnull(tool_name, event_kind) AS toolOrAction,
         site_uid AS siteUid, summary, payload_json AS payload,
         CASE
           WHEN payload_json ->> 'status' IN ('ok', 'error', 'pending_approval', 'approved', 'rejected')
             THEN payload_json ->> 'status'
           ELSE iif(event_kind = 'error', 'error', 'ok')
         END AS status
       FROM agent_activity_events
     )
     WHERE (:siteUid IS NULL OR siteUid = :siteUid) AND (:status IS NULL OR status = :status)
     ORDER BY id DESC LIMIT :limit`,
    { siteUid: siteUid || null, status: status ?? null, limit: Math.min(limit, MOST_EVENTS) },
  );
  return rows.map(({ payload, ...event }) => {
    const details = safeJsonObject(payload);
    const action = typeof details.method === 'string' ? details.method : event.toolOrAction;
    // The domain is what stands before the first dot: "facts.delete" gives "facts". A name without
    // a dot is kept whole.
    return { ...event, domain: action.split('.', 1)[0]!, payloadJson: JSON.stringify(scrubbed(details)) };
  });
}
