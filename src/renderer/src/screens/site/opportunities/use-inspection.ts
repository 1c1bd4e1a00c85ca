import { useMemo, useState } from 'react';
import type { SiteOpportunities } from '#bridge/records/site-opportunities.ts';
import { filterOpportunities } from './entries/filter-opportunities.ts';
import { type Inspectable, inspectableKey, inspectableList } from './entries/inspectable.ts';

export interface Inspection {
  /** What the words leave of the answer */
  shown: SiteOpportunities | undefined;
  search: string;
  isFiltered: boolean;
  entries: readonly Inspectable[];
  /** The place of the selected entry */
  index: number;
  selected: Inspectable | undefined;
  inspectorOpen: boolean;
  onSearch(search: string): void;
  select(entry: Inspectable): void;
  inspect(entry: Inspectable): void;
  openInspector(isOpen: boolean): void;
}

const START = { search: '', key: '', index: 0, inspectorOpen: false };

/** What is looked for, and which entry is looked at. Whatever leads to the lens anew begins afresh. */
export function useInspection(
  answer: SiteOpportunities | undefined,
  focusNonce: number | undefined,
): Inspection {
  const [state, setState] = useState({ ...START, focusNonce });
  if (state.focusNonce !== focusNonce) setState({ ...START, focusNonce });
  const change = (part: Partial<typeof START>) => setState((before) => ({ ...before, ...part }));

  const { search, inspectorOpen } = state;
  const shown = useMemo(() => answer && filterOpportunities(answer, search), [answer, search]);
  const entries = useMemo(() => (shown ? inspectableList(shown) : []), [shown]);
  // The key finds it, since another entry may have its place once the lists were read again.
  const place = entries.findIndex((entry) => inspectableKey(entry) === state.key);
  const index = place >= 0 ? place : Math.max(0, Math.min(state.index, entries.length - 1));
  const placeOf = (entry: Inspectable) => ({ key: inspectableKey(entry), index: entries.indexOf(entry) });
  const selected = entries[index];
  return {
    shown,
    search,
    isFiltered: search.trim() !== '',
    entries,
    index,
    selected,
    inspectorOpen,
    onSearch: (words) => change({ ...START, search: words }),
    select: (entry) => change(placeOf(entry)),
    inspect: (entry) => change({ ...placeOf(entry), inspectorOpen: true }),
    // Also the first entry, which nobody has selected, stays the one that is inspected.
    openInspector: (isOpen) =>
      change({ ...(isOpen && selected && placeOf(selected)), inspectorOpen: isOpen }),
  };
}
