/*
 * Shows the saved evidence behind a history report, one tab at a time. The chosen tab is owned by
 * the caller and comes in with its setter. Search and activity get the whole report because they
 * set the two periods against each other themselves, while AI answers, rankings and health go
 * through BothPeriods, which renders the same content once for each period. Links to the latest
 * findings appear only where navigation is available.
 */
import { ArrowUpRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { windowLabel } from '#shared/history/history-metrics.ts';
import type { HistorySignals } from '#shared/history/history-signals.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import { Activity } from './activity.tsx';
import { Answers } from './answers.tsx';
import { EVIDENCE_TABS, type EvidenceTab } from './evidence-tabs.ts';
import { Health } from './health.tsx';
import styles from './history-evidence.module.css';
import { Rankings } from './rankings.tsx';
import { SearchChanges } from './search-changes.tsx';
import { SearchDiscovery } from './search-discovery.tsx';

interface HistoryEvidenceProps {
  report: SiteHistory;
  tab: EvidenceTab;
  /**
   * The tab is controlled from outside: a click only calls this, and the panel changes when the
   * new tab prop arrives.
   */
  setTab(tab: EvidenceTab): void;
  onInspect(date: string): void;
}

/** What was saved in both periods, to look into what changed. */
export function HistoryEvidence({ report, tab, setTab, onInspect }: HistoryEvidenceProps) {
  const { siteUid, previous, current } = report;
  // On the activity tab only a cut in the selected period counts; elsewhere a cut in either period
  // does. With a whole selected period and a truncated comparison, the notice shows under rankings
  // but not under activity. The search tab leaves it out altogether, since SearchChanges gives its
  // own reason for cut rows.
  const isCut = current.signals.truncated || (tab !== 'activity' && previous.signals.truncated);
  // Serves as a React key. When one of these dates changes, the click lists and the activity panel
  // mount afresh, so an expanded "Show all" list doesn't stay open over another period's rows.
  // SearchDiscovery stands outside the keyed element and is kept.
  const periods = `${current.startDate} ${current.endDate} ${previous.startDate}`;
  return (
    <section className={styles.evidence}>
      <div role="group" aria-label="Explore saved evidence" className={styles.tabs}>
        {EVIDENCE_TABS.map(({ key, title, icon: Icon, hint }) => (
          <button
            key={key}
            type="button"
            aria-pressed={key === tab}
            data-offline-ok=""
            onClick={() => setTab(key)}
          >
            <Icon />
            {title}
            <span className="small muted">{hint(current.signals)}</span>
          </button>
        ))}
      </div>
      {tab !== 'search' && isCut && (
        <p className="muted">
          Some saved checks or events were cut off. Select a shorter period for more detail.
        </p>
      )}
      {tab === 'search' && (
        <>
          <Line after={<LatestLens siteUid={siteUid} lens="investigation" text="Latest investigation" />}>
            Largest changes in Google clicks, from comparison to selected period.
          </Line>
          <div key={periods} className={styles.columns}>
            <SearchChanges report={report} kind="page" />
            <SearchChanges report={report} kind="query" />
          </div>
          <SearchDiscovery history={report} />
        </>
      )}
      {tab === 'ai' && (
        <>
          <Line
            after={
              <LatestLens siteUid={siteUid} lens="ai" focus="citation-history" text="Latest citations" />
            }
          >
            Mentions and citations use assessed answers only. Questions and settings can vary.
          </Line>
          <BothPeriods report={report}>{({ ai }) => <Answers ai={ai} />}</BothPeriods>
        </>
      )}
      {tab === 'ranking' && (
        <>
          <Line>Rankings include all saved checks. Keywords and locations can vary.</Line>
          <BothPeriods report={report}>{({ rankings }) => <Rankings rows={rankings} />}</BothPeriods>
        </>
      )}
      {tab === 'health' && (
        <>
          <Line>Latest reading in each period. Site checks use UTC.</Line>
          <BothPeriods report={report}>{({ health }) => <Health health={health} />}</BothPeriods>
        </>
      )}
      {tab === 'activity' && <Activity key={periods} report={report} onInspect={onInspect} />}
    </section>
  );
}

/**
 * Takes plain text only, with room beside it for an optional link.
 */
function Line({ children, after }: { children: string; after?: ReactNode }) {
  return (
    <div className={styles.line}>
      <p className="muted">{children}</p>
      {after}
    </div>
  );
}

interface LatestLensProps {
  siteUid: string;
  lens: InboxSiteLens;
  /**
   * Left out, it is passed on as null, so the lens opens without a particular place in it.
   */
  focus?: string | null;
  text: string;
}

/**
 * Renders nothing when there is no way to open a target, so a caller can place it without checking
 * first.
 */
function LatestLens({ siteUid, lens, focus = null, text }: LatestLensProps) {
  const openTarget = useOpenTarget();
  return (
    openTarget && (
      <LinkButton onClick={() => openTarget({ view: 'site', siteUid, lens, focus })}>
        {text}
        <ArrowUpRight />
      </LinkButton>
    )
  );
}

interface BothPeriodsProps {
  report: SiteHistory;
  /**
   * A render function in place of ready-made children, because the same content is needed twice
   * with different signals.
   */
  children(signals: HistorySignals): ReactNode;
}

/**
 * Calls children once with the selected period's signals and once with the comparison's, and puts
 * each result under that period's dates.
 */
function BothPeriods({ report, children }: BothPeriodsProps) {
  // The selected period comes first, so it takes the first column.
  const periods = [
    { tag: 'Selected', period: report.current },
    { tag: 'Comparison', period: report.previous },
  ];
  return (
    <div className={styles.columns}>
      {periods.map(({ tag, period }) => (
        <section key={tag}>
          <h3 className="head">
            {windowLabel(period)} <span className="small muted">{tag}</span>
          </h3>
          {children(period.signals)}
        </section>
      ))}
    </div>
  );
}
