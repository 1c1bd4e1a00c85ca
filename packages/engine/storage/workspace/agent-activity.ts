import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export interface AgentActivityRow {
  id: number;
  /** For an agent's token, the id of its profile. */
  actor_id: string;
  /** Null as well once the site is gone. */
  site_uid: string | null;
  /** Calls of MCP tools are "tool_call" and "error". */
  event_kind: string;
  tool_name: string | null;
  summary: string;
  /** Calls of MCP tools hold `status` and `clientName`, which is whatever the client calls itself. */
  payload_json: string;
  created_at: string;
}

export type NewAgentActivity = { actorId: string; eventKind: string; summary: string } & Optional<{
  siteUid: string | null;
  toolName: string | null;
  payload: Record<string, unknown>;
}>;

export interface McpProfileActivity {
  actor_id: string;
  last_used_at: string;
  /** The first call that read something and succeeded; null, like its tool, before there is one. */
  first_read_at: string | null;
  first_read_tool: string | null;
}

const MCP_CALL = `event_kind IN ('tool_call', 'error') AND json_type(payload_json, '$.clientName') = 'text'`;
const READ_SOMETHING = `event_kind = 'tool_call' AND payload_json ->> 'status' = 'ok'
  AND tool_name IN (SELECT value FROM json_each(:readOnlyTools))`;

export function recordAgentActivity({ db }: WorkspaceStore, event: NewAgentActivity): AgentActivityRow {
  return writeTx(
    db,
    () =>
      get<AgentActivityRow>(
        db,
        `INSERT INTO agent_activity_events (actor_id, site_uid, event_kind, tool_name, summary, payload_json,
           created_at)
         VALUES (:actorId, :siteUid, :eventKind, :toolName, :summary, :payload, :now)
         RETURNING *`,
        {
          actorId: event.actorId,
          siteUid: event.siteUid ?? null,
          eventKind: event.eventKind,
          toolName: event.toolName ?? null,
          summary: event.summary,
          payload: JSON.stringify(event.payload ?? {}),
          now: isoUtcNow(),
        },
      )!,
  );
}

/**
 * Deletes all but the newest of each sort: what the owner did, what agents changed, and what they read or were refused,
 * of which there can be thousands in a second. What tells when an agent profile first read something and last called
 * stays too.
 */
export function deleteOldAgentActivity(
  { db }: WorkspaceStore,
  kept: number,
  readOnlyTools: readonly string[],
): number {
  return writeTx(db, () =>
    run(
      db,
      `WITH profile AS (
         SELECT max(id) AS last_call_id, min(id) FILTER (WHERE ${READ_SOMETHING}) AS first_read_id
         FROM agent_activity_events WHERE ${MCP_CALL} GROUP BY actor_id
       ), sorted AS (
         SELECT id, row_number() OVER (
           PARTITION BY CASE
             WHEN actor_id = 'owner' THEN 'owner'
             WHEN event_kind = 'error' OR tool_name IN (SELECT value FROM json_each(:readOnlyTools)) THEN 'read'
             ELSE 'changed'
           END
           ORDER BY id DESC
         ) AS place FROM agent_activity_events
       )
       DELETE FROM agent_activity_events
       WHERE id IN (SELECT id FROM sorted WHERE place > :kept)
         AND id NOT IN (
           SELECT last_call_id FROM profile
           UNION SELECT first_read_id FROM profile WHERE first_read_id IS NOT NULL
         )`,
      { kept, readOnlyTools: JSON.stringify(readOnlyTools) },
    ),
  );
}

/**
 * What agents did on one site, or anywhere, newest first. The service shows `listActivity`, which tells how each call
 * ended and hides secrets.
 */
export function listAgentActivity(
  { db }: WorkspaceStore,
  { siteUid = null, limit = 100 }: Optional<{ siteUid: string | null; limit: number }> = {},
): AgentActivityRow[] {
  return all(
    db,
    `SELECT * FROM agent_activity_events WHERE :siteUid IS NULL OR site_uid = :siteUid
     ORDER BY id DESC LIMIT max(1, min(:limit, 1000))`,
    { siteUid, limit },
  );
}

/** When each agent profile last called an MCP tool and first read something; profiles that never called are absent. */
export function mcpProfileActivity(
  { db }: WorkspaceStore,
  profileIds: readonly string[],
  readOnlyTools: readonly string[],
): Map<string, McpProfileActivity> {
  if (profileIds.length === 0) return new Map();
  const profiles = all<McpProfileActivity>(
    db,
    `SELECT
       profile.actor_id, last_call.created_at AS last_used_at,
       first_read.created_at AS first_read_at, first_read.tool_name AS first_read_tool
     FROM (
       SELECT
         actor_id, max(id) AS last_call_id,
         min(id) FILTER (WHERE ${READ_SOMETHING}) AS first_read_id
       FROM agent_activity_events
       WHERE actor_id IN (SELECT value FROM json_each(:profileIds)) AND ${MCP_CALL}
       GROUP BY actor_id
     ) AS profile
     JOIN agent_activity_events AS last_call ON last_call.id = last_call_id
     LEFT JOIN agent_activity_events AS first_read ON first_read.id = first_read_id`,
    { profileIds: JSON.stringify(profileIds), readOnlyTools: JSON.stringify(readOnlyTools) },
  );
  return new Map(profiles.map((profile) => [profile.actor_id, profile]));
}
