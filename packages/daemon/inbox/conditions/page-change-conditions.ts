import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { plainDate } from '#shared/plain-date.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import { type FoundChange, foundChanges } from '../../insight/page-changes/found-changes.ts';

const MOST_PAGES = 100;

/** For each site the latest day on which pages were found changed that no release accounts for. */
export function pageChangeConditions(
  workspace: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
  now: Date,
): Condition[] {
  return [...sites.values()].flatMap((site) => {
    const unlogged = foundChanges(workspace, site, now).filter(({ release }) => release === null);
    const latest = unlogged[0]?.day;
    return latest === undefined ? [] : changedPages(site, latest, unlogged);
  });
}

function changedPages(site: SiteRow, day: string, changes: FoundChange[]): Condition {
  const ofDay = changes.filter((change) => change.day === day);
  const urls = [...new Set(ofDay.map(({ url }) => url))].sort();
  const [first] = urls as [string];
  const seen = `seen on ${plainDate(day)}, and no release says why`;
  return condition(site, {
    id: `page_changed:${site.site_uid}`,
    kind: 'page_changed',
    severity: 'info',
    title: urls.length === 1 ? 'A page has changed' : `${urls.length} pages have changed`,
    detail: urls.length === 1 ? `${first}: ${seen}.` : `${upperFirst(seen)}.`,
    occurrence: ongoing(urls.length, day),
    focus: inboxFocus.pageChanges(day),
    group: {
      rule: 'page_changed',
      meaning: INBOX_KINDS.page_changed.meaning,
      pageCount: urls.length,
      pages: urls.slice(0, MOST_PAGES).map((url) => ({ url, severity: 'info', note: null })),
    },
  });
}
