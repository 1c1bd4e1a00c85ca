/*
 * Asks for a weekly comparison of one page of sites and turns the answer into a report with
 * totals, a row for each site and a button to copy it. The rows from the parent decide the page,
 * the page decides the request, and entriesOf lets an answer through only if it fits that page.
 * Everything below the title hangs on those entries: without them a message takes the place of the
 * report. The copy button is keyed by the time the answer was generated, so a newer answer mounts
 * it afresh and drops its old message.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { WeeklyIntelligence } from '#shared/briefing/weekly-intelligence.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { type CallAnswer, useCall } from '../../../bridge/use-call.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { Pager } from '../../../components/pieces/pager.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import { CopyReport } from './copy-report.tsx';
import styles from './portfolio-weekly.module.css';
import { SiteDecision } from './site-decision.tsx';
import { StateSign } from './state-sign.tsx';
import { comparison, STATE_ORDER, type WeeklyEntry } from './weekly-words.ts';

interface PortfolioWeeklyProps {
  /** The shown sites without the prospects */
  rows: readonly PortfolioRow[];
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
  refreshPortfolio: () => void;
}

/** As many as the service compares at a time */
const PAGE = 5;

/** What the latest whole week of each site asks for. */
export function PortfolioWeekly({ rows, onSelectSite, refreshPortfolio }: PortfolioWeeklyProps) {
  // The start is kept together with the selection it was chosen for, so it can be told later
  // whether it still applies.
  const [page, setPage] = useState({ start: 0, selection: '' });
  // Other sites, or another order: the report begins anew.
  const selection = JSON.stringify(rows.map(({ site_uid }) => site_uid));
  // With 12 sites the starts are 0, 5 and 10. If someone is at 10 and a filter leaves 4 sites, the
  // selection no longer matches and the start is 0 within the same render, with no effect needed
  // to reset it.
  const start = page.selection === selection ? page.start : 0;
  const shown = rows.slice(start, start + PAGE);
  // Hooks must run on each render, so this call stands before the early return for empty rows, and
  // is disabled when there is no site to ask about.
  const week = useCall(
    'briefing.weekly',
    { siteUids: shown.map(({ site_uid }) => site_uid) },
    { enabled: shown.length > 0, invalidateDomains: ['runs', 'sites', 'timeline', 'triage'] },
  );
  const entries = entriesOf(week, shown);
  const isPaged = rows.length > PAGE;

  // Both are read again, because the report pairs its figures with names and an order that come
  // from the portfolio rows.
  function refresh() {
    refreshPortfolio();
    week.reload();
  }

  // Leaving here also means that entries below hold at least one site, as entriesOf demands as
  // many sites as were shown. The note in the header relies on that when it takes the first one.
  if (rows.length === 0) {
    return (
      <div className={styles.empty}>
        <EmptyState title="No tracked sites in this selection">
          Weekly reports exclude prospects. Choose another group or promote a prospect to a client.
        </EmptyState>
      </div>
    );
  }
  // Entries come first, then a stale answer, then failure, then loading. A call that has finished
  // without usable entries ends at the banner even when there was no error, for example when the
  // sites do not share their last day.
  return (
    <Section
      aria-label="Weekly site comparisons"
      title="Weekly report"
      note={entries && <span className="small">{comparison(entries[0]!.site)}</span>}
      actions={
        <>
          {isPaged && (
            <div data-offline-ok="">
              <Pager
                start={start}
                size={PAGE}
                count={rows.length}
                things="report page"
                words={(range) => `Sites ${range}`}
                onStart={(next) => setPage({ start: next, selection })}
              />
            </div>
          )}
          <IconButton icon={RefreshCw} size="small" label="Refresh weekly report" onClick={refresh} />
          {entries && <CopyReport key={week.data?.generatedAt} entries={entries} isPaged={isPaged} />}
        </>
      }
    >
      {entries ? (
        <Report entries={entries} isPaged={isPaged} onSelectSite={onSelectSite} />
      ) : week.stale ? (
        <p role="status" className="muted">
          Reconnect to refresh the weekly report.
        </p>
      ) : week.error || !week.loading ? (
        <UnreadBanner retry="Try again" onRetry={refresh}>
          Couldn’t read the weekly report for this selection.
        </UnreadBanner>
      ) : (
        <p role="status" className="muted">
          Comparing the latest two weeks…
        </p>
      )}
    </Section>
  );
}

interface ReportProps extends Pick<PortfolioWeeklyProps, 'onSelectSite'> {
  entries: readonly WeeklyEntry[];
  isPaged: boolean;
}

/**
 * The totals count the entries of this page alone, which is why the labels change when there are
 * more pages. States without a site are listed too, with 0.
 */
function Report({ entries, isPaged, onSelectSite }: ReportProps) {
  return (
    <>
      {isPaged && <p className="small muted">On this page</p>}
      <ul aria-label={isPaged ? 'Site decisions on this page' : 'Site decisions'} className={styles.totals}>
        {STATE_ORDER.map((state) => (
          <li key={state}>
            <StateSign state={state} />
            <span className="num">{entries.filter(({ site }) => site.state === state).length}</span>
          </li>
        ))}
      </ul>
      <ul className={styles.decisions}>
        {entries.map((entry) => (
          <SiteDecision key={entry.site.siteUid} entry={entry} onSelectSite={onSelectSite} />
        ))}
      </ul>
      <p className="small muted">
        Click changes require two full weeks of Search Console data in Pacific time. Visits use Analytics
        property dates. Competitor checks use UTC. Expand a site for the figures.
      </p>
    </>
  );
}

/** Null unless the answer is a fresh one for just these sites, all compared over one week. */
function entriesOf(
  { data, error, stale }: CallAnswer<WeeklyIntelligence>,
  rows: readonly PortfolioRow[],
): WeeklyEntry[] | null {
  // The lengths are compared before anything else, so that each index below has a row to go with
  // it.
  if (!data || error || stale || data.sites.length !== rows.length) return null;
  const lastDay = data.sites[0]?.current.endDate;
  // Sites are matched by position, so the answer must keep the order in which they were asked for.
  // They must also end on the same day, since one note with the dates of the first site speaks for
  // the whole report.
  const isMatch = data.sites.every(
    (site, index) => site.siteUid === rows[index]!.site_uid && site.current.endDate === lastDay,
  );
  if (!isMatch) return null;
  // Names are joined by index before sorting, as the positions mean nothing afterwards. The map
  // makes a new array, so sorting leaves the answer itself alone. Sites in the same state keep the
  // portfolio order.
  return data.sites
    .map((site, index) => ({ site, name: rows[index]!.name }))
    .sort((a, b) => STATE_ORDER.indexOf(a.site.state) - STATE_ORDER.indexOf(b.site.state));
}
