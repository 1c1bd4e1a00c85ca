/*
 * Defines the Inbox filters, tells whether one is set, and orders and filters entries by them. The
 * functions return a list and leave the given one as it was.
 */
import type { InboxEntry, TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { type InboxView, PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';

export interface EntryFilters {
  severity: TriageSeverity | 'all';
  kind: TriageKind | 'all';
  /** Null for every site, empty for what concerns none. */
  siteFilter: string | null;
  /** As it was typed. */
  search: string;
}

export const NO_FILTERS: EntryFilters = { severity: 'all', kind: 'all', siteFilter: null, search: '' };

/**
 * A search of blanks alone doesn't count, just as it gives filterEntries no words to look for.
 */
export function isFiltered({ severity, kind, siteFilter, search }: EntryFilters): boolean {
  return severity !== 'all' || kind !== 'all' || siteFilter !== null || search.trim() !== '';
}

/** Most urgent first. Chances wait behind the problems of their priority; the rest is in the service's order. */
export function inOrder(entries: readonly InboxEntry[], view: InboxView): readonly InboxEntry[] {
  if (view !== 'open') return entries;
  // Each priority takes two ranks: at index 1 a problem gets 2 and a quick win 3, both ahead of
  // the 4 that follows. The sort is stable, so equal ranks keep their order.
  const rank = ({ severity, kind }: InboxEntry) =>
    PRIORITIES.indexOf(severity) * 2 + Number(kind === 'quick_win');
  return entries.toSorted((a, b) => rank(a) - rank(b));
}

export function filterEntries(
  entries: readonly InboxEntry[],
  { severity, kind, siteFilter, search }: EntryFilters,
  view: InboxView,
): readonly InboxEntry[] {
  const words = search.toLowerCase().split(/\s+/).filter(Boolean);
  return entries.filter((entry) => {
    // Severity narrows the open view only.
    if (view === 'open' && severity !== 'all' && entry.severity !== severity) return false;
    if (kind !== 'all' && entry.kind !== kind) return false;
    // An entry without a site compares as the empty string, which is how the empty filter finds
    // it.
    if (siteFilter !== null && (entry.site_uid ?? '') !== siteFilter) return false;
    if (words.length === 0) return true;
    const text = searchableText(entry);
    // Every word must occur somewhere, in any order, also within a longer word. Words hold no
    // blanks, so none can match across two joined fields.
    return words.every((word) => text.includes(word));
  });
}

function searchableText({ site_name, site_slug, label, title, detail, meaning, group }: InboxEntry): string {
  const pages = group?.pages.map(({ url }) => url) ?? [];
  return [site_name, site_slug, label, title, detail, meaning, ...pages].join(' ').toLowerCase();
}
