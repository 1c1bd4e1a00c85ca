import { all } from '#engine/storage/query.ts';
import { triageConditionsSql } from '#engine/storage/schema/triage-conditions.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { utcDay } from '#shared/stored-time.ts';
import type { Condition } from '../condition.ts';
import { placeOf } from '../place-of.ts';

type Row = Omit<TriageItem, 'id'> & { triage_id: string };

/** What the workspace's own database tells, which agents can read there too. */
export function workspaceConditions({ db }: WorkspaceStore, now: Date): Condition[] {
  const rows = all<Row>(db, triageConditionsSql(':today'), { today: utcDay(now) });
  return rows.map(({ triage_id: id, ...row }) => ({
    id,
    ...row,
    target: placeOf(row.kind, row.site_uid, row.focus ?? null),
  }));
}
