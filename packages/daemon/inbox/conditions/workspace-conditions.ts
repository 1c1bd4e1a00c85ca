import { all } from '#engine/storage/query.ts';
import { triageConditionsSql } from '#engine/storage/schema/triage-conditions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { keyToWords } from '#shared/key-to-words.ts';
import { plainDate, plainDateTime } from '#shared/plain-date.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import { utcDay } from '#shared/stored-time.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { Condition } from '../../conditions/condition.ts';
import { placeOf } from '../../conditions/place-of.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

type Row = Omit<TriageItem, 'id'>;
type Words = Pick<Row, 'title' | 'detail'>;

/** Lines that the database puts together from its columns, which hold dates, keys and lists as they are stored. */
const IN_WORDS: { readonly [Kind in TriageKind]?: (stored: Row, today: string) => Partial<Words> } = {
  verdict_ready: ({ detail }) => ({ detail: withDates(detail) }),
  site_unreachable: ({ detail }) => ({ detail: withDates(detail) }),
  work_order_review: ({ title }) => ({ title: title.replace(/(?<=^Work Order \()\w+/, keyToWords) }),
  expiring_fact({ title, detail, due_date }, today) {
    const hasExpired = due_date!.slice(0, today.length) < today;
    const inTime = (text: string) => (hasExpired ? text.replace(/^Expir(ing|es)/, 'Expired') : text);
    return {
      title: inTime(title).replaceAll('_', ' '),
      detail: inTime(withDates(detail)).replaceAll('_', ' '),
    };
  },
  freeze_active: ({ detail }) => ({
    detail: detail.replace(/\[.*\]$/, (pages) => JSON.parse(pages).join(', ') || 'every page'),
  }),
};

/** What the workspace's own database tells, which agents can read there too. */
export function workspaceConditions(
  { db }: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
  now: Date,
): Condition[] {
  const rows = all<Row & { triage_id: string }>(db, triageConditionsSql(':today'), { today: utcDay(now) });
  return rows.flatMap(({ triage_id: id, ...row }) => {
    const site = sites.get(row.site_uid!);
    const today = site && dayOfSite(site, now);
    if (!today || hasEnded(row, today)) return [];
    const target = placeOf(row.kind, site.site_uid, row.focus ?? null);
    return { id, ...row, ...IN_WORDS[row.kind]?.(row, today), target };
  });
}

/** A freeze ends by itself. Its release keeps the mark until somebody lifts it or signs the verdict. */
function hasEnded({ kind, due_date: end }: Pick<Row, 'kind' | 'due_date'>, today: string): boolean {
  return kind === 'freeze_active' && !freezeHolds({ freeze_active: 1, post_crawl_read_date: end }, today);
}

function withDates(detail: string): string {
  return detail.replaceAll(/\b\d{4}-\d\d-\d\d(T[\d:.]+Z)?/g, (date, time) => {
    const isDay = time === undefined || time === 'T00:00:00Z';
    return (isDay ? plainDate(date) : plainDateTime(date, { timeZone: workspaceTimeZone() })) ?? date;
  });
}
