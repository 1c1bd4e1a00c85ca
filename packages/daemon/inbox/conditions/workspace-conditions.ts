/*
 * Turns the rows of the triage query into conditions that people can read. A row is matched to its
 * site, dropped if that is unknown or its freeze is over, put into words by its kind, and given a
 * target that can be more exact than the stored focus. Quick wins also get the clicks they may
 * bring, from a map built once per call. The query goes by the UTC day, but wording and freezes by
 * the site's own.
 */
import { all } from '#engine/storage/query.ts';
import { triageConditionsSql } from '#engine/storage/schema/triage-conditions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { keyToWords } from '#shared/key-to-words.ts';
import { plainDate, plainDateTime } from '#shared/plain-date.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import { utcDay } from '#shared/stored-time.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import type { Condition } from '../../conditions/condition.ts';
import { placeOf } from '../../conditions/place-of.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

/**
 * The part that the focus of every page begins with, used both to recognise one and to cut its
 * address out.
 */
const PAGE = inboxFocus.page('');

type Row = Omit<TriageItem, 'id'>;
type Words = Pick<Row, 'title' | 'detail'>;

/** Lines that the database puts together from its columns, which hold dates, keys and lists as they are stored. */
const IN_WORDS: { readonly [Kind in TriageKind]?: (stored: Row, today: string) => Partial<Words> } = {
  verdict_ready: ({ detail }) => ({ detail: withDates(detail) }),
  site_unreachable: ({ detail }) => ({ detail: withDates(detail) }),
  work_order_review: ({ title }) => ({ title: title.replace(/(?<=^Work Order \()\w+/, keyToWords) }),
  // The due date is cut to the length of today, so that a stored time of day doesn't matter. A
  // fact due on 2025-03-09 has expired on 2025-03-10, but one due on 2025-03-10 hasn't yet.
  expiring_fact({ title, detail, due_date }, today) {
    const hasExpired = due_date!.slice(0, today.length) < today;
    const inTime = (text: string) => (hasExpired ? text.replace(/^Expir(ing|es)/, 'Expired') : text);
    return {
      title: inTime(title).replaceAll('_', ' '),
      detail: inTime(withDates(detail)).replaceAll('_', ' '),
    };
  },
  // The detail ends in a JSON list of pages, and an empty list joins to nothing, which stands for
  // every page. The brackets must hold valid JSON, as a parse error here would fail the whole
  // reading.
  freeze_active: ({ detail }) => ({
    detail: detail.replace(/\[.*\]$/, (pages) => JSON.parse(pages).join(', ') || 'every page'),
  }),
};

/** What the workspace's own database tells, which agents can read there too. */
export function workspaceConditions(
  workspace: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
  now: Date,
): Condition[] {
  const rows = all<Row & { triage_id: string }>(workspace.db, triageConditionsSql(':today'), {
    today: utcDay(now),
  });
  const gains = quickWinGains(workspace);
  return rows.flatMap(({ triage_id: id, ...row }) => {
    const site = sites.get(row.site_uid!);
    const today = site && dayOfSite(site, now);
    if (!today || hasEnded(row, today)) return [];
    const target = placeOf(row.kind, site.site_uid, focusOf(id, row));
    // Looked up by the stored focus and not by the target, since the map's keys are built in that
    // form.
    const clicksToGain = gains.get(`${site.site_uid} ${row.focus}`);
    // The order matters: the words replace the stored title and detail only where the kind has
    // some. A gain of 0 is kept, and only a missing one is left out.
    return {
      id,
      ...row,
      ...IN_WORDS[row.kind]?.(row, today),
      target,
      ...(clicksToGain !== undefined && { clicksToGain }),
    };
  });
}

/** The database names only the page of a finding, which can have several. */
function focusOf(id: string, { kind, site_uid, title, focus = null }: Row): string | null {
  const page = focus?.startsWith(PAGE) ? focus.slice(PAGE.length) : null;
  // What isn't about a page, and a competitor's change, keep their focus as stored.
  if (page === null || kind === 'competitor_change') return focus;
  const sharedSearch = `finding:${site_uid}:cannibalisation:`;
  return id.startsWith(sharedSearch)
    ? inboxFocus.sharedSearch(id.slice(sharedSearch.length))
    : inboxFocus.finding(title, page);
}

/** What the quick wins could bring at best, by site and focus. */
function quickWinGains({ db }: WorkspaceStore): Map<string, number> {
  // The query and the clicks lie in the evidence as JSON and may be missing. They then count as an
  // empty query and as 0 clicks.
  const wins = all<{ site_uid: string; query: string | null; page_url: string; clicks: number | null }>(
    db,
    `SELECT site_uid, evidence_json ->> 'query' AS query, page_url,
       evidence_json ->> 'est_monthly_clicks_high' AS clicks
     FROM crawl_findings
     WHERE finding_kind = 'quick_win' AND resolved_at IS NULL AND severity IN ('high', 'medium')`,
  );
  return new Map(
    wins.map(({ site_uid, query, page_url, clicks }) => [
      `${site_uid} ${inboxFocus.quickWin(query ?? '', page_url)}`,
      Number(clicks ?? 0),
    ]),
  );
}

/** A freeze ends by itself. Its release keeps the mark until somebody lifts it or signs the verdict. */
function hasEnded({ kind, due_date: end }: Pick<Row, 'kind' | 'due_date'>, today: string): boolean {
  return kind === 'freeze_active' && !freezeHolds({ freeze_active: 1, post_crawl_read_date: end }, today);
}

function withDates(detail: string): string {
  // Midnight in UTC stands for a whole day and is written without a time zone. Converted to New
  // York time, 2025-03-10T00:00:00Z would show as 9 March. Text that can't be formatted stays as
  // it is.
  return detail.replaceAll(/\b\d{4}-\d\d-\d\d(T[\d:.]+Z)?/g, (date, time) => {
    const isDay = time === undefined || time === 'T00:00:00Z';
    return (isDay ? plainDate(date) : plainDateTime(date, { timeZone: workspaceTimeZone() })) ?? date;
  });
}
