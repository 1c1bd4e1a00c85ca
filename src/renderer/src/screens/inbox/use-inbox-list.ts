import { useMemo } from 'react';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import { useCall } from '../../bridge/use-call.ts';
import { filterEntries, inOrder } from './entries/shown-entries.ts';
import type { InboxPosition } from './inbox-position.ts';
import type { PriorityCounts } from './overview/priorities.ts';
import { sitesInInbox } from './overview/sites-in-inbox.ts';

/** The most that the service lists. It counts them all. */
const LIMIT = 500;

/** The entries of one view as the service lists them, and those of them that are shown. */
export function useInboxList({ view, severity, kind, siteFilter, search }: InboxPosition) {
  const list = useCall(
    'inbox.list',
    { view, limit: LIMIT },
    { invalidateDomains: ['triage', 'sites', 'runs', 'timeline', 'spend', 'work_orders'] },
  );
  const items = list.data?.items;
  const counts = list.data?.counts;
  const entries = useMemo(() => inOrder(items ?? [], view), [items, view]);
  const sites = useMemo(() => sitesInInbox(entries), [entries]);
  const shown = useMemo(
    () => filterEntries(entries, { severity, kind, siteFilter, search }, view),
    [entries, severity, kind, siteFilter, search, view],
  );
  /** How many entries the view has, where only the first of them were read */
  const total = counts
    ? { open: counts.open.total, snoozed: counts.snoozed, dismissed: counts.dismissed }[view]
    : 0;
  return {
    list,
    counts,
    entries,
    shown,
    sites,
    total,
    isPartial: entries.length < total,
    /** Only what is open is also shown by priority. */
    priorities: useMemo(
      () => (view === 'open' && total > 0 ? countPriorities(entries) : null),
      [view, total, entries],
    ),
  };
}

function countPriorities(entries: readonly { severity: keyof PriorityCounts }[]): PriorityCounts {
  const count = (priority: keyof PriorityCounts) =>
    entries.filter(({ severity }) => severity === priority).length;
  const [high, medium, info] = PRIORITIES.map(count) as [number, number, number];
  return { high, medium, info, total: entries.length };
}
