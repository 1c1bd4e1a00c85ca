/*
 * Reads the list of all sites and their health in two separate calls, then narrows and sorts the
 * rows here in the renderer by the current view. The readiness worked out from both calls decides
 * the status line and whether the body shows a placeholder, the table or the weekly report. The
 * filters, the overview and the table headings all write back through `changeView`, so `view` is
 * the one source for what is shown. The form that adds a site opens from the button or from the
 * parent's `initialShowAdd`, and both ways close through `closeForm`.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useNotices } from '../../acts/notices.ts';
import { useAct } from '../../acts/use-act.ts';
import { inWords } from '../../bridge/in-words.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useCall } from '../../bridge/use-call.ts';
import { useFocusNearby } from '../../components/keyboard/use-focus-nearby.ts';
import { useKeptFocus } from '../../components/keyboard/use-kept-focus.ts';
import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { StaleNote } from '../../components/pieces/stale-note.tsx';
import { AddSiteForm } from '../../components/site/add-site-form.tsx';
import { DEFAULT_VIEW, isFiltered, nextSort } from './model/portfolio-view.ts';
import { selectPortfolio } from './model/select-portfolio.ts';
import { PortfolioOverview } from './overview/portfolio-overview.tsx';
import { PortfolioActions } from './portfolio-actions.tsx';
import { PortfolioFilters } from './portfolio-filters.tsx';
import styles from './portfolio-screen.module.css';
import { groupScope, type Readiness, statusLine } from './portfolio-words.ts';
import { SitesTable } from './table/sites-table.tsx';
import { Unshown } from './unshown.tsx';
import { useLeftScroll } from './use-left-scroll.ts';
import { type PortfolioHealth, usePortfolioHealth } from './use-portfolio-health.ts';
import { usePortfolioView } from './use-portfolio-view.ts';
import { PortfolioWeekly } from './weekly/portfolio-weekly.tsx';

/**
 * `initialShowAdd` works as a signal: its change from false to true opens the form, even when the
 * screen is already mounted. A parent that leaves it true can't ask a second time, so it should
 * reset it in `onConsumeInitialAdd`.
 */
interface PortfolioScreenProps {
  /** Somebody asked for the form that adds a site. */
  initialShowAdd?: boolean;
  /** The form has closed. */
  onConsumeInitialAdd?: () => void;
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
}

/**
 * One shared array, so that `sites` keeps its identity while no list is there. A fresh `[]` in
 * each render would make the memo below run again every time.
 */
const NO_ROWS: [] = [];

/** Every tracked site: how it does, what it needs, and a way to add one. */
export function PortfolioScreen({
  initialShowAdd = false,
  onConsumeInitialAdd,
  onSelectSite,
}: PortfolioScreenProps) {
  const { view, changeView, isWeekly, setIsWeekly } = usePortfolioView(initialShowAdd);
  // The value of `initialShowAdd` that was last acted on, kept to notice when the prop changes.
  const [asked, setAsked] = useState(initialShowAdd);
  const [isAdding, setIsAdding] = useState(initialShowAdd);
  const notices = useNotices();
  const snapshot = useAct('Unable to start Free Snapshot.');
  const addButton = useRef<HTMLButtonElement>(null);
  const screen = useRef<HTMLElement>(null);
  // State is set during render, so React renders again with the form open before it paints.
  // `setAsked` must run on every change: without it the condition would stay true and rendering
  // would loop. When the prop falls back to false, that is only recorded and an open form stays
  // open.
  if (initialShowAdd !== asked) {
    setAsked(initialShowAdd);
    if (initialShowAdd) {
      // A request from the parent leaves the weekly report. The screen's own button opens the form
      // without changing the mode.
      setIsWeekly(false);
      setIsAdding(true);
    }
  }

  // The call asks for group "all" whatever group the view has, because the group is chosen
  // locally. `sites` is thus the unfiltered total that the status line and the filters rely on.
  const list = useCall(
    'portfolio.list',
    { group: 'all' },
    { invalidateDomains: ['sites', 'runs', 'timeline', 'spend'] },
  );
  const sites = list.data?.rows ?? NO_ROWS;
  const health = usePortfolioHealth({
    problemsFirst: view.sort?.column === 'health',
    // The health order has no state of its own here: it is on exactly when the view sorts by the
    // health column, and toggling it goes through the same `nextSort` step.
    toggleProblemsFirst: () => changeView({ sort: nextSort(view.sort, 'health') }),
  });
  // Health is an input too, so rows and counts are worked out again when it arrives, not just when
  // the sites or the view change.
  const { rows, counts, groupCount } = useMemo(
    () => selectPortfolio(sites, view, health.byUid),
    [sites, view, health.byUid],
  );
  // Health holds the rows back only while a health filter is set. With the filter on "all", the
  // table shows at once and a failed health read doesn't block it.
  const readiness = readinessOf(list, health, view.health !== 'all');
  const isReady = readiness === 'ready';
  // Taken from the filtered rows, not from `sites`, so the weekly report follows the filters as
  // well as leaving out prospects.
  const tracked = rows.filter(({ client_group }) => client_group !== 'prospect');

  useLeftScroll(screen, isReady, isAdding);
  useFocusNearby(screen);
  // Passed as a function because `screen.current` is still null during the first render. The
  // search field is looked up only when it is needed.
  const keptFocus = useKeptFocus(() => screen.current?.querySelector<HTMLElement>('input[type="search"]'));
  // Has to be an effect: the field exists only once the form is in the document. It also runs
  // after the first render, which covers a screen that opens with the form showing.
  useEffect(() => {
    if (isAdding) document.getElementById('add-site-name')?.focus();
  }, [isAdding]);

  // Both calls are read again together, so that fresh rows aren't left beside an old health
  // reading.
  function refresh() {
    list.reload();
    health.reload();
  }

  // Used for cancelling, for a second press of the button and after a site was added. The parent
  // is told however the form was opened, and focus returns to the button because the focused field
  // is about to go away.
  function closeForm() {
    setIsAdding(false);
    onConsumeInitialAdd?.();
    addButton.current?.focus();
  }

  function welcome({ name, domain }: SiteRecord) {
    closeForm();
    // Resets the view, since a filter or search still in place could hide the site that was just
    // added.
    changeView(DEFAULT_VIEW);
    notices.tell(`Added "${name}" (${domain}) in Audit-Only mode.`);
  }

  const takeSnapshot = () =>
    snapshot.run(async () => {
      // The scope is named by group and group count alone, and the call below sends only the
      // group. A search or a health filter that hides rows doesn't make the snapshot smaller: with
      // group "all" and 12 sites, the notice says "all 12 sites" even if 3 are shown.
      const scope = groupScope(view.group, groupCount);
      notices.tell(`Queuing Free Snapshot (US$0) for ${scope}…`, { tone: 'data' });
      const { message } = await invoke('runs.snapshot', { group: view.group });
      notices.tell(message);
    });

  return (
    <section
      ref={screen}
      aria-label={isWeekly ? 'Portfolio weekly report' : 'Portfolio Instrument Table'}
      className={styles.portfolio}
      {...keptFocus}
    >
      <ScreenHead
        title="Portfolio"
        note={
          <span role="status">
            {statusLine(readiness, {
              view,
              isWeekly,
              all: sites.length,
              shown: rows.length,
              tracked: tracked.length,
            })}
          </span>
        }
        actions={
          <PortfolioActions
            isWeekly={isWeekly}
            onWeekly={setIsWeekly}
            hasViews={sites.length > 0 || isWeekly}
            canRefresh={!isWeekly || !list.data || list.error !== undefined || readiness === 'without health'}
            onRefresh={refresh}
            group={view.group}
            groupCount={groupCount}
            isQueuing={snapshot.isBusy}
            onSnapshot={takeSnapshot}
            isAdding={isAdding}
            addButton={addButton}
            onAdd={() => (isAdding ? closeForm() : setIsAdding(true))}
          />
        }
      />
      <div className={styles.above}>
        {list.stale && list.readAt && <StaleNote since={list.readAt} />}
        <NoticeBanners unread={list.error && inWords(list.error)} />
        {isAdding && <AddSiteForm onCreated={welcome} onClose={closeForm} />}
      </div>
      {(sites.length > 0 || isFiltered(view)) && (
        <PortfolioFilters
          view={view}
          onChange={changeView}
          sites={sites}
          tags={list.data?.availableTags ?? NO_ROWS}
          isWeekly={isWeekly}
        />
      )}
      {!isWeekly && sites.length > 0 && (
        <PortfolioOverview
          rows={isReady ? rows : NO_ROWS}
          days={view.days}
          onDays={(days) => changeView({ days })}
          counts={counts}
          health={health.byUid}
          filter={view.health}
          onFilter={(filter) => changeView({ health: filter })}
          onSelectSite={onSelectSite}
          loading={health.loading}
          unavailable={health.unavailable}
          onRetry={health.reload}
        />
      )}
      {!isReady || rows.length === 0 ? (
        <div className={styles.unshown}>
          <Unshown
            readiness={readiness}
            isFiltered={isFiltered(view)}
            onClearHealth={() => changeView({ health: 'all' })}
          />
        </div>
      ) : !isWeekly ? (
        <SitesTable
          rows={rows}
          health={health}
          sort={view.sort}
          onSort={(sort) => changeView({ sort })}
          onSelectSite={onSelectSite}
        />
      ) : list.error || list.stale ? (
        <p role="status" className={styles.unshown}>
          Refresh the site list to open the weekly report.
        </p>
      ) : (
        <PortfolioWeekly
          rows={health.order(tracked)}
          onSelectSite={onSelectSite}
          refreshPortfolio={refresh}
        />
      )}
    </section>
  );
}

/**
 * The order of the checks matters: the list comes first, as health means nothing without rows.
 * With a health filter set, a loaded list and health still loading, the result is "waiting for
 * health"; without the filter, the same state is "ready".
 */
function readinessOf(
  list: { data?: unknown; error?: unknown },
  health: PortfolioHealth,
  needsHealth: boolean,
): Readiness {
  // An error counts only when there is no data. If a reload fails while earlier rows are held, the
  // screen goes on showing them, with the error in a banner above.
  if (!list.data) return list.error ? 'unread' : 'loading';
  if (needsHealth && health.loading) return 'waiting for health';
  return needsHealth && health.unavailable ? 'without health' : 'ready';
}
