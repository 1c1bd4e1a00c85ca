import { all } from '#engine/storage/query.ts';
import { triageConditionsSql } from '#engine/storage/schema/triage-conditions.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { plainDate, plainDateTime } from '#shared/plain-date.ts';
import { utcDay } from '#shared/stored-time.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';
import type { Condition } from '../condition.ts';
import { placeOf } from '../place-of.ts';

type Row = Omit<TriageItem, 'id'> & { triage_id: string };

/** Details that the database puts together from its columns, which hold dates and lists as they are stored. */
const IN_WORDS: { readonly [Kind in TriageKind]?: (detail: string) => string } = {
  verdict_ready: withDates,
  site_unreachable: withDates,
  expiring_fact: (detail) => withDates(detail).replaceAll('_', ' '),
  freeze_active: (detail) =>
    detail.replace(/\[.*\]$/, (pages) => JSON.parse(pages).join(', ') || 'every page'),
};

/** What the workspace's own database tells, which agents can read there too. */
export function workspaceConditions({ db }: WorkspaceStore, now: Date): Condition[] {
  const rows = all<Row>(db, triageConditionsSql(':today'), { today: utcDay(now) });
  return rows.map(({ triage_id: id, ...row }) => ({
    id,
    ...row,
    detail: IN_WORDS[row.kind]?.(row.detail) ?? row.detail,
    target: placeOf(row.kind, row.site_uid, row.focus ?? null),
  }));
}

function withDates(detail: string): string {
  return detail.replaceAll(/\b\d{4}-\d\d-\d\d(T[\d:.]+Z)?/g, (date, time) => {
    const isDay = time === undefined || time === 'T00:00:00Z';
    return (isDay ? plainDate(date) : plainDateTime(date, { timeZone: workspaceTimeZone() })) ?? date;
  });
}
