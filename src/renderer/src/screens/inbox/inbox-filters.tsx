/*
 * Renders the search field and the selects that narrow the Inbox. The chosen filters belong to the
 * caller: each control shows its value from them and reports only the part that changed. The site
 * select works on strings, so two helpers and a prefix translate between its values and a filter
 * that may be null or empty.
 */
import type { KeyboardEvent, RefObject } from 'react';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import { TRIAGE_KINDS } from '#shared/triage-kinds.ts';
import { Filters } from '../../components/pieces/screen-head.tsx';
import { SearchField } from '../../components/pieces/search-field.tsx';
import { SelectField } from '../../components/pieces/select-field.tsx';
import type { EntryFilters } from './entries/shown-entries.ts';
import styles from './inbox-screen.module.css';
import { PRIORITY_LABELS, type PriorityCounts } from './overview/priorities.ts';
import type { SiteInInbox } from './overview/sites-in-inbox.ts';

interface InboxFiltersProps {
  chosen: EntryFilters;
  /**
   * Gets only the fields to change; the rest must be kept by whoever merges them.
   */
  onChoose: (part: Partial<EntryFilters>) => void;
  /** Counts of the loaded entries; null where they have no priorities to choose from. */
  counts: PriorityCounts | null;
  sites: readonly SiteInInbox[];
  searchField: RefObject<HTMLInputElement | null>;
  /** Enter leads from the search to what it found. */
  onEnterList: () => void;
}

/** Stands for a chosen site that has no entries any more. */
export const GONE_SITE = 'Selected site';

/**
 * Built once from the fixed list of kinds, so a kind stays on offer even when no entry has it.
 */
const KINDS = [
  { value: 'all' as const, label: 'All kinds' },
  ...TRIAGE_KINDS.map((kind) => ({ value: kind, label: INBOX_KINDS[kind].label })),
];

export function InboxFilters({ chosen, onChoose, counts, sites, ...props }: InboxFiltersProps) {
  // Enter keeps the search and moves on to the list. Escape empties it and gives up the focus.
  function leaveSearch(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Enter') props.onEnterList();
    if (event.key !== 'Escape') return;
    // The Inbox would also close what was opened last.
    event.stopPropagation();
    onChoose({ search: '' });
    event.currentTarget.blur();
  }
  // The site select stays while a site is chosen, even if there are no sites to list, so that the
  // filter can still be lifted here. The severity select needs counts, as they are part of its
  // labels.
  return (
    <Filters className={styles.filters}>
      <SearchField
        className={styles.search}
        ref={props.searchField}
        label="Search inbox"
        shortcut="/"
        value={chosen.search}
        onChange={(search) => onChoose({ search })}
        onKeyDown={leaveSearch}
      />
      <div>
        <SelectField
          label="Filter by kind"
          layout="bare"
          options={KINDS}
          value={chosen.kind}
          onChange={(kind) => onChoose({ kind })}
        />
      </div>
      {counts && (
        <div className={styles.besideOverview}>
          <SelectField
            label="Filter by severity"
            layout="bare"
            options={[
              { value: 'all' as const, label: 'All priorities' },
              ...PRIORITIES.map((value) => ({
                value,
                label: `${PRIORITY_LABELS[value]} (${counts[value]})`,
              })),
            ]}
            value={chosen.severity}
            onChange={(severity) => onChoose({ severity })}
          />
        </div>
      )}
      {(sites.length > 0 || chosen.siteFilter !== null) && (
        <div className={counts ? styles.besideOverview : undefined}>
          <SelectField
            label="Filter by site"
            layout="bare"
            options={siteOptions(sites, chosen.siteFilter)}
            value={siteValue(chosen.siteFilter)}
            onChange={(value) =>
              onChoose({ siteFilter: value === ALL_SITES ? null : value.slice(ONE_SITE.length) })
            }
          />
        </div>
      )}
    </Filters>
  );
}

/**
 * Stands for the null filter, as a select value is a string. The prefix on all other values keeps
 * a uid from being taken for it, even one that reads 'all'.
 */
const ALL_SITES = 'all';
/** Before the site's uid, which is empty for the workspace. */
const ONE_SITE = 'site:';

/**
 * Null becomes 'all', the empty uid 'site:' and a uid of 'abc' 'site:abc'. The select's change
 * handler undoes this by cutting off the five characters of the prefix, so both must change
 * together.
 */
function siteValue(uid: string | null): string {
  return uid === null ? ALL_SITES : ONE_SITE + uid;
}

function siteOptions(sites: readonly SiteInInbox[], chosen: string | null) {
  const options = sites.map(({ uid, name, total }) => ({
    value: siteValue(uid),
    label: `${name} (${total})`,
  }));
  // A chosen site may lose its last entry while the filter stands. It then gets an option of its
  // own at the end, or the select would hold a value that none of its options has.
  const hasGone = chosen !== null && !sites.some(({ uid }) => uid === chosen);
  if (hasGone) options.push({ value: siteValue(chosen), label: GONE_SITE });
  return [{ value: ALL_SITES, label: 'All sites' }, ...options];
}
