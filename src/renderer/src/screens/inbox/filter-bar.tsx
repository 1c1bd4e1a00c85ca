/*
 * Tells above the list how many entries match and resets filters through the callback it is given.
 * It holds no state: a chip sends just the part it clears, so the other filters stay, while the
 * link sends the whole of NO_FILTERS.
 */
import { X } from 'lucide-react';
import { plural } from '../../components/format/figures.ts';
import { Button, LinkButton } from '../../components/pieces/button.tsx';
import { type EntryFilters, isFiltered, NO_FILTERS } from './entries/shown-entries.ts';
import { GONE_SITE } from './inbox-filters.tsx';
import styles from './inbox-screen.module.css';
import { PRIORITY_LABELS } from './overview/priorities.ts';
import type { SiteInInbox } from './overview/sites-in-inbox.ts';

interface FilterBarProps {
  chosen: EntryFilters;
  onChoose: (part: Partial<EntryFilters>) => void;
  sites: readonly SiteInInbox[];
  shown: number;
  /** Entries read, and those there are: null when all of them were. */
  partOf: { loaded: number; total: number } | null;
}

/** How many entries the filters leave, and a way to clear each filter. */
export function FilterBar({ chosen, onChoose, sites, shown, partOf }: FilterBarProps) {
  // Only these two get a chip. A kind or a search is lifted here by the link that clears
  // everything.
  const { severity, siteFilter } = chosen;
  // Without a filter the bar still appears when the list was read in part, to say how much the
  // count covers.
  if (!isFiltered(chosen) && !partOf) return null;
  const chip = (label: string, onClear: () => void) => (
    <Button size="small" aria-label={`Clear the filter: ${label}`} onClick={onClear}>
      {label}
      <X />
    </Button>
  );
  // The status role lets screen readers announce a new count without moving the focus.
  return (
    <div className={styles.filterBar} data-offline-ok="">
      <span role="status">
        {plural(shown, 'match', 'matches')}
        {partOf && ` in the first ${partOf.loaded} of ${partOf.total} entries`}
      </span>
      {severity !== 'all' && chip(PRIORITY_LABELS[severity], () => onChoose({ severity: 'all' }))}
      {siteFilter !== null &&
        chip(sites.find(({ uid }) => uid === siteFilter)?.name ?? GONE_SITE, () =>
          onChoose({ siteFilter: null }),
        )}
      {isFiltered(chosen) && <LinkButton onClick={() => onChoose(NO_FILTERS)}>Clear filters</LinkButton>}
    </div>
  );
}
