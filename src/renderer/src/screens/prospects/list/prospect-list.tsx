/*
 * Shows the searchable list of prospects and, below it, the details of the one selected. The query
 * and the filter come from the caller; the selection is kept here. On each render the selected row
 * is looked up among the rows that pass the filter, so a reload refreshes its details and a search
 * that hides it closes them. A removal is the exception: the prospect is then kept from its start,
 * and its details stay until the outcome is told.
 */
import { type RefObject, useId, useRef, useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useIsShown } from '../../../acts/use-is-shown.ts';
import { inWords } from '../../../bridge/in-words.ts';
import type { CallAnswer } from '../../../bridge/use-call.ts';
import { localCalendarDay } from '../../../components/format/dates.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { SearchField } from '../../../components/pieces/search-field.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { EmptyState, FailedState } from '../../../components/pieces/section-state.tsx';
import { StaleNote } from '../../../components/pieces/stale-note.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import { filterProspects, isDue, NO_FILTER, type ProspectFilter } from './filter-prospects.ts';
import { ProspectDetail } from './prospect-detail.tsx';
import styles from './prospect-list.module.css';
import { ProspectsTable } from './prospects-table.tsx';

interface ProspectListProps {
  query: CallAnswer<BridgeResult<'prospect.list'>>;
  filter: ProspectFilter;
  onFilter: (filter: ProspectFilter) => void;
  /** Others lead to it too. */
  searchField: RefObject<HTMLInputElement | null>;
  onOpenSite: (siteUid: string) => void;
  onPromoted: (siteUid: string) => void;
}

/**
 * The prospect kept here is shown only while isLeaving; otherwise just its uid is used, to find
 * the current row.
 */
interface Selection {
  prospect: ProspectSummary;
  /** From the start of its removal it is in no list, but its details tell how that goes. */
  isLeaving: boolean;
}

/** Everybody who may become a client, with what their latest teardown found. */
export function ProspectList({ query, filter, onFilter, searchField, ...props }: ProspectListProps) {
  // Both can be set: rows with an error stay listed under a banner. An error alone gives the
  // failed state, and neither means still loading.
  const { data, error, reload } = query;
  // Empty before the first answer too, so the markup tests data before the length, or an unread
  // list would pass for one without prospects.
  const prospects = data?.prospects ?? [];
  const notices = useNotices();
  const [selection, setSelection] = useState<Selection | null>(null);
  const isShown = useIsShown();
  const detailId = useId();
  const area = useRef<HTMLDivElement>(null);
  const keptFocus = useKeptFocus(() => searchField.current);

  const today = localCalendarDay();
  const visible = filterProspects(prospects, filter, today);
  const selectedUid = selection?.prospect.site.site_uid ?? null;
  // The current row comes first, so new results show at once. The kept prospect is used only
  // during a removal, when a reload may have dropped the row.
  const selected =
    visible.find(({ site }) => site.site_uid === selectedUid) ??
    (selection?.isLeaving ? selection.prospect : null);
  // It doesn't come back by itself with the next search.
  if (data && selection && !selected) setSelection(null);

  // Pressing the name of the open prospect closes it, and pressing another replaces it without
  // closing first.
  function toggle(siteUid: string) {
    const prospect = visible.find(({ site }) => site.site_uid === siteUid);
    setSelection(prospect && siteUid !== selectedUid ? { prospect, isLeaving: false } : null);
  }
  function close() {
    // The first button in the marked row is the name that opened the details. Focus goes back
    // there, as it would be lost with the close button. With no such row, focus is not moved.
    area.current?.querySelector<HTMLElement>('tr[aria-current] button')?.focus();
    setSelection(null);
  }
  function clearFilters() {
    onFilter(NO_FILTER);
    // The pressed button disappears with the empty state, so focus needs a place that stays.
    searchField.current?.focus();
  }
  // Spaces alone don't count as a search, so they don't bring up the count of matches.
  const isFiltered = filter.isDueOnly || filter.search.trim() !== '';
  return (
    <Section
      title="Prospect list"
      note={query.stale && query.readAt && <StaleNote since={query.readAt} />}
      actions={
        prospects.length > 0 && (
          <div className={styles.tools} data-offline-ok="">
            {isFiltered && (
              <span role="status" className="small muted num">
                {visible.length} of {prospects.length}
              </span>
            )}
            <Button
              aria-pressed={filter.isDueOnly}
              onClick={() => onFilter({ ...filter, isDueOnly: !filter.isDueOnly })}
            >
              Decision due ({prospects.filter(({ site }) => isDue(site, today)).length})
            </Button>
            <SearchField
              ref={searchField}
              label="Find a prospect by name or domain"
              placeholder="Find a prospect"
              value={filter.search}
              onChange={(search) => onFilter({ ...filter, search })}
            />
          </div>
        )
      }
      {...keptFocus}
    >
      {data && error && (
        <UnreadBanner retry="Try again" onRetry={reload}>
          {inWords(error)}
        </UnreadBanner>
      )}
      {!data ? (
        error ? (
          <FailedState
            title="The prospect list could not be read"
            error={{
              ...error,
              message: `Nothing is listed until the daemon answers, so this does not mean there are none. ${error.message}`,
            }}
            onRetry={reload}
          />
        ) : (
          <p className="muted" aria-busy="true">
            Loading prospects…
          </p>
        )
      ) : prospects.length === 0 ? (
        <EmptyState title="No prospects yet">
          Fill in a website, trade and suburb above, check the price, and confirm it. The prospect appears
          here with its results once the teardown has run.
        </EmptyState>
      ) : visible.length === 0 ? (
        <EmptyState
          title="No matching prospects"
          action={
            <Button size="small" data-offline-ok="" onClick={clearFilters}>
              Clear filters
            </Button>
          }
        />
      ) : (
        <div ref={area}>
          <ProspectsTable
            prospects={visible}
            selectedUid={selectedUid}
            detailId={detailId}
            onToggle={toggle}
            onOpenSite={props.onOpenSite}
          />
          {!selected && (
            <p className={`muted ${styles.tip}`}>
              Select a prospect’s name to review its pitch, promote it to a client or remove it.
            </p>
          )}
        </div>
      )}
      {selected && (
        <ProspectDetail
          key={selected.site.site_uid}
          id={detailId}
          prospect={selected}
          onClose={close}
          onPromoted={(siteUid) => {
            notices.tell(
              `${selected.site.name} is now a client. Everything collected for it as a prospect stays with it.`,
            );
            setSelection(null);
            // The answer may come after the user has left this screen. The ref is read at that
            // moment, so the notice is told either way, but the caller hears of the promotion only
            // if the list is still shown.
            if (isShown.current) props.onPromoted(siteUid);
          }}
          onRemovalStart={() => setSelection({ prospect: selected, isLeaving: true })}
          onRemoved={(summary) => {
            notices.tell(summary);
            // Drops the kept prospect too, so the details of a removed site don't stay open after
            // its row is gone.
            setSelection(null);
          }}
        />
      )}
    </Section>
  );
}
