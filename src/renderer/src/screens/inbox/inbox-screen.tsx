/*
 * Puts the Inbox together and connects its parts. The position, which outlives the screen, holds
 * the view, filters, selection and opened parts; the list is read and narrowed by it, and the
 * controls write back through `change`. Selected rows are found in the DOM by their index in the
 * shown entries, so the rendered order must match that list. The undo offer and the refresh
 * counter are kept here and end with the screen.
 */
import { Download, RefreshCw } from 'lucide-react';
import { type RefObject, useEffect, useId, useMemo, useRef, useState } from 'react';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { InboxSettingsTab, InboxSiteLens, InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { parseQuestionKey } from '#shared/inbox/question-key.ts';
import { inWords } from '../../bridge/in-words.ts';
import { plural } from '../../components/format/figures.ts';
import { enterKeyLabel } from '../../components/format/shortcut-label.ts';
import { useKeptFocus } from '../../components/keyboard/use-kept-focus.ts';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { KeyCap } from '../../components/pieces/key-cap.tsx';
import { ScreenHead, ScreenTools } from '../../components/pieces/screen-head.tsx';
import { Columns } from '../../components/pieces/section.tsx';
import { StaleNote } from '../../components/pieces/stale-note.tsx';
import { TabPanel, Tabs } from '../../components/pieces/tabs.tsx';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import { useCollection } from './actions/use-collection.ts';
import type { Undo } from './actions/use-decisions.ts';
import { DigestPanel } from './briefing/digest-panel.tsx';
import { EntryList } from './entries/entry-list.tsx';
import type { EntryActs } from './entries/entry-row.tsx';
import { ListState } from './entries/list-state.tsx';
import { FIRST, followSelection } from './entries/selection.ts';
import { type EntryFilters, isFiltered, NO_FILTERS } from './entries/shown-entries.ts';
import { FilterBar } from './filter-bar.tsx';
import { InboxFilters } from './inbox-filters.tsx';
import { InboxMessages } from './inbox-messages.tsx';
import type { InboxPosition } from './inbox-position.ts';
import styles from './inbox-screen.module.css';
import { InboxOverview } from './overview/inbox-overview.tsx';
import { OpportunityInbox } from './review/opportunity-inbox.tsx';
import { useInboxKeys } from './use-inbox-keys.ts';
import { useInboxList } from './use-inbox-list.ts';
import { type Arrival, useInboxPosition } from './use-inbox-position.ts';

interface InboxScreenProps extends Arrival {
  /** Outlives the screen, which comes back as it was left. */
  position: RefObject<InboxPosition | null>;
  onOpenTarget: (target: InboxTarget) => void;
  onOpenSettings: (tab: InboxSettingsTab) => void;
  onOpenSite: (siteUid: string, lens?: InboxSiteLens) => void;
  /** Shows the portfolio with its form for a new site. */
  onOpenPortfolioAdd: () => void;
  /** Shows what lies behind the weekly clicks of one page. */
  onOpenOpportunity: (siteUid: string, url: string) => void;
}

/**
 * Used for the tabs and, with "entries" after it, for the accessible name of the list.
 */
const VIEW_LABELS: Readonly<Record<InboxView, string>> = {
  open: 'Open',
  snoozed: 'Snoozed',
  dismissed: 'Dismissed',
};

/** Everything that needs the owner, on all sites, the most urgent first. */
export function InboxScreen(props: InboxScreenProps) {
  const { onOpenTarget, onOpenSite } = props;
  // Undefined until the portfolio has been read, which is not the same as empty: only a portfolio
  // read with no rows makes the Inbox new.
  const portfolio = usePortfolio().data?.rows;
  const siteCount = portfolio?.length ?? 0;
  const { at, change, select, toggle, closeEntry } = useInboxPosition(props.position, props);
  // `entries` are those loaded, `shown` those left by the filters. Indexes of the selection and of
  // rows refer to `shown`.
  const { list, counts, entries, shown, sites, priorities, total, isPartial } = useInboxList(at);
  const [undo, offerUndo] = useState<Undo | null>(null);
  const { collect, isCollecting } = useCollection();
  /** Raised by Refresh, for what isn't read with the list. */
  const [revision, setRevision] = useState(0);
  // Root of the lookups for rows and tabs, so they find nothing outside this screen.
  const screen = useRef<HTMLElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  const panelId = useId();
  // Goes by the data alone, so a failed reload beside data still at hand does not count as unread.
  const isRead = list.data !== undefined;
  const { view, siteFilter } = at;

  // Before the first read the stored selection is left alone. Following it through an empty list
  // would give a null key and index 0, and the entry to come back to would be forgotten.
  const selected = isRead ? followSelection(at.selected, shown) : at.selected;
  // Written back during render, so it must settle: following a selection twice in the same list
  // gives the same result, and the comparison then stops it. If the selected entry moves from
  // index 2 to 3, one change stores the 3. If the last of four entries goes, index 3 becomes 2
  // with the key found there.
  if (selected.key !== at.selected.key || selected.index !== at.selected.index) change({ selected });
  // The `li` matters, as the bars of the overview carry the same attribute on spans. An index
  // without a row, -1 included, gives undefined, which the callers allow for.
  const rowAt = (index: number) => screen.current?.querySelectorAll<HTMLElement>('li[data-priority]')[index];

  // The entry that was left may be far down.
  const isBack = useRef(false);
  // Runs after every render, but the ref lets it through only once, at the first one with data.
  // Later reloads and moves therefore don't scroll from here. Index 0 needs no scrolling.
  useEffect(() => {
    if (!isRead || isBack.current) return;
    isBack.current = true;
    if (selected.index > 0) rowAt(selected.index)?.scrollIntoView({ block: 'nearest' });
  });

  // A new filter makes a new list, so the selection starts again at its top. The test is for the
  // presence of a field, not its value: clearing a severity or site scrolls up as well, and so
  // does NO_FILTERS, while typing a search leaves the scroll position alone.
  function choose(part: Partial<EntryFilters>) {
    change({ ...part, selected: FIRST });
    if ('severity' in part || 'siteFilter' in part) screen.current?.closest('main')?.scrollTo(0, 0);
  }

  // The object stays the same while its functions do, so they need to be stable for this to spare
  // the rows a new set of props on each render.
  const acts = useMemo<EntryActs>(
    () => ({
      offerUndo,
      closeEntry,
      select,
      toggle,
      // Does what the entry's main action asks for. Collecting happens in place, and a question
      // opens its answer part if the key can be parsed. Everything else, a question with another
      // key included, leads to the target.
      run(entry) {
        const { command, target } = entry.action;
        if (command === 'collect_pending') void collect();
        else if (command === 'answer_question' && parseQuestionKey(entry.key)) toggle('answer', entry.key);
        else onOpenTarget(target);
      },
    }),
    [collect, closeEntry, select, toggle, onOpenTarget],
  );

  // Scrolls by itself and then keeps the focus from scrolling again, so the row moves no further
  // than it must. Without such a row nothing happens.
  function focusRow(index: number) {
    const row = rowAt(index);
    row?.scrollIntoView({ block: 'nearest' });
    row?.focus({ preventScroll: true });
  }
  /** Whoever was in it stands at the button that opened it again. */
  function closeLastOpened() {
    // Parts are kept in the order of opening, so the last is the newest, and repeated calls close
    // them one by one.
    const last = at.opened.at(-1);
    if (!last) return;
    // Filters may have hidden the entry. There is no row then, but its part is closed all the
    // same.
    const row = rowAt(shown.findIndex(({ key }) => key === last.key));
    // The focus has to move before the part goes, as an element that is removed loses it. If the
    // focus is elsewhere it stays there.
    if (row?.contains(document.activeElement))
      row.querySelector<HTMLElement>(`[data-opens="${last.part}"]`)?.focus();
    change({ opened: at.opened.slice(0, -1) });
  }
  // Names the element for the focus: the selected row, or the tab of the current view when the
  // list has no such row.
  const keptFocus = useKeptFocus(
    () =>
      rowAt(selected.index) ??
      screen.current?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]'),
  );
  useInboxKeys({
    onSearch: () => searchField.current?.focus(),
    // Held within the list: among 10 entries, one step down from index 9 stays at 9. In an empty
    // list this comes to 0, where there is no row to focus.
    onMove: (steps) => focusRow(Math.max(0, Math.min(selected.index + steps, shown.length - 1))),
    // Pressed like with the mouse, so that it waits as the button does while the service is away.
    onEnter: () => rowAt(selected.index)?.querySelector<HTMLElement>('[data-primary]')?.click(),
    onEscape: closeLastOpened,
  });

  // The opportunity review is left out when the filter asks for entries without a site. The digest
  // has the site filter as its key, so choosing another site mounts a new one with fresh state.
  // Changing the view drops the filters, selection and opened parts together, while choosing the
  // current tab again changes nothing.
  return (
    <section ref={screen} className={styles.inbox} aria-label="Inbox" {...keptFocus}>
      <ScreenHead
        title="Inbox"
        note={
          siteCount > 0 && (
            <span className={styles.note}>
              {list.stale && list.readAt && <StaleNote since={list.readAt} />}
              Across {plural(siteCount, 'tracked site')}, most urgent first.
            </span>
          )
        }
        actions={
          <>
            <IconButton
              icon={RefreshCw}
              label="Refresh the Inbox"
              data-offline-ok=""
              onClick={() => {
                // Reloads the list; the raised revision then tells the opportunity review to
                // follow, as it is handed no other sign of a refresh.
                list.reload();
                setRevision(revision + 1);
              }}
            />
            <Button
              icon={Download}
              tip="Collect finished DataForSEO results"
              disabled={isCollecting}
              onClick={collect}
            >
              {isCollecting ? 'Collecting…' : 'Collect Results (US$0)'}
            </Button>
          </>
        }
      />
      <ScreenTools className={styles.tools}>
        <Tabs
          label="Inbox view"
          panel={panelId}
          tabs={[
            { id: 'open', label: VIEW_LABELS.open, count: counts?.open.total ?? null },
            { id: 'snoozed', label: VIEW_LABELS.snoozed, count: counts?.snoozed ?? null },
            { id: 'dismissed', label: VIEW_LABELS.dismissed, count: counts?.dismissed ?? null },
          ]}
          selected={view}
          onSelect={(next) =>
            next !== view && change({ ...NO_FILTERS, view: next, selected: FIRST, opened: [] })
          }
        />
        <InboxFilters
          chosen={at}
          onChoose={choose}
          counts={priorities}
          sites={sites}
          searchField={searchField}
          onEnterList={() => focusRow(0)}
        />
      </ScreenTools>
      <TabPanel id={panelId} tab={view}>
        <Columns className={styles.queue} data-overview={priorities ? '' : undefined}>
          <div className={styles.list}>
            <FilterBar
              chosen={at}
              onChoose={choose}
              sites={sites}
              shown={shown.length}
              partOf={isPartial ? { loaded: entries.length, total } : null}
            />
            <InboxMessages
              undo={undo}
              after={acts}
              readError={list.error && inWords(list.error)}
              onRetry={list.reload}
            />
            {view === 'open' && siteFilter !== '' && portfolio && (
              <OpportunityInbox
                portfolio={portfolio}
                siteFilter={siteFilter}
                position={at.review}
                onChange={(review) => change({ review })}
                revision={revision}
                onOpenTarget={onOpenTarget}
                onOpenOpportunity={props.onOpenOpportunity}
                onAddSite={props.onOpenPortfolioAdd}
              />
            )}
            {view === 'open' && (siteCount > 0 || props.focusNonce !== undefined) && (
              <DigestPanel
                key={siteFilter}
                siteUid={siteFilter}
                entries={shown}
                onOpenSite={onOpenSite}
                onReview={acts.run}
                onInvestigate={(siteUid) =>
                  onOpenTarget({
                    view: 'site',
                    siteUid,
                    lens: 'investigation',
                    focus: inboxFocus.investigationWeek,
                  })
                }
              />
            )}
            {shown.length > 0 ? (
              <EntryList
                label={`${VIEW_LABELS[view]} entries`}
                entries={shown}
                acts={acts}
                view={view}
                selected={selected}
                opened={at.opened}
                isComplete={!isPartial}
              />
            ) : (
              <ListState
                isRead={isRead}
                hasFailed={list.error !== undefined}
                isFiltered={isFiltered(at)}
                view={view}
                isNew={portfolio?.length === 0}
                onClearFilters={() => choose(NO_FILTERS)}
                onAddSite={props.onOpenPortfolioAdd}
                onConnectGoogle={() => props.onOpenSettings('data_auth')}
              />
            )}
            {view === 'open' && shown.length > 0 && <Legend />}
          </div>
          {priorities && (
            <InboxOverview
              counts={priorities}
              sites={sites}
              partial={isPartial}
              filtered={isFiltered(at)}
              severity={at.severity}
              siteFilter={siteFilter}
              onPriority={(severity) => choose({ severity })}
              onSite={(uid) => choose({ siteFilter: uid })}
            />
          )}
        </Columns>
      </TabPanel>
    </section>
  );
}

/**
 * Shown only below open entries, where the keys have rows to act on.
 */
function Legend() {
  return (
    <div className={styles.legend}>
      <p>
        <span>
          <KeyCap>J</KeyCap> <KeyCap>K</KeyCap> Select
        </span>
        <span>
          <KeyCap>{enterKeyLabel()}</KeyCap> Open
        </span>
        <span>
          <KeyCap>/</KeyCap> Search
        </span>
      </p>
    </div>
  );
}
