import { useRef, useState } from 'react';
import { type HistoryMetricKey, historyMetrics, metricValue } from '#shared/history/history-metrics.ts';
import type { HistoryLength, SiteHistory } from '#shared/history/site-history.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { WhoseFigures } from '../../../components/site/whose-figures.tsx';
import { Coverage } from './coverage/coverage.tsx';
import { HistoryDiagnosis } from './diagnosis/history-diagnosis.tsx';
import type { EvidenceTab } from './evidence/evidence-tabs.ts';
import { HistoryEvidence } from './evidence/history-evidence.tsx';
import { HistoryHealth } from './health/history-health.tsx';
import styles from './history-workspace.module.css';
import { type HistoryChoice, historyChoice, oneDay } from './period/history-choice.ts';
import { HistoryRange } from './period/history-range.tsx';
import { HistoryPlot } from './plot/history-plot.tsx';
import { MetricChoice } from './plot/metric-choice.tsx';

type ComparedView = 'Overview' | 'Health';

interface HistoryWorkspaceProps {
  siteUid: string;
  view: ComparedView;
  /** Absent begins with the latest days that have figures. */
  initialDate?: string | undefined;
  initialDays: HistoryLength;
  onOpenHealth(): void;
}

/** Two periods of one length side by side: their figures day by day, what changed, and the evidence for it. */
export function HistoryWorkspace({
  siteUid,
  view,
  initialDate,
  initialDays,
  onOpenHealth,
}: HistoryWorkspaceProps) {
  const [choice, setChoice] = useState(() => historyChoice(initialDays, initialDate));
  /** What to go back to from a single day */
  const [left, setLeft] = useState<HistoryChoice | null>(null);
  const [picked, setPicked] = useState<HistoryMetricKey | null>(null);
  const [tabs, setTabs] = useState<Record<ComparedView, EvidenceTab>>({
    Overview: 'search',
    Health: 'health',
  });
  const bar = useRef<HTMLDivElement>(null);
  const {
    data: report,
    error,
    stale,
    reload,
  } = useCall(
    'site.history',
    { siteUid, ...choice },
    { siteUid, invalidateDomains: ['runs', 'timeline', 'sites', 'work_orders'] },
  );

  function apply(next: HistoryChoice) {
    setLeft(null);
    setChoice(next);
  }
  function inspect(date: string) {
    const day = report && oneDay(report, date);
    if (!day) return;
    setLeft(choice);
    setChoice(day);
    // What was pressed goes with the days that it stood for.
    bar.current?.focus();
  }
  function goBack() {
    if (left) apply(left);
    bar.current?.focus();
  }
  function reset() {
    apply(historyChoice(28));
    bar.current?.focus();
  }
  function openHealth() {
    onOpenHealth();
    bar.current?.focus();
  }

  return (
    <section aria-label="Site history" data-focus="site-history" className={styles.history}>
      <HistoryRange
        report={report}
        choice={choice}
        onApply={apply}
        focus={initialDate ? `history-week:${initialDate}` : 'history-week'}
        bar={bar}
      >
        {left && (
          <Button size="small" onClick={goBack}>
            Return to {left.days} days
          </Button>
        )}
      </HistoryRange>
      {error && (
        <div role="alert" className={styles.unread}>
          <p>Couldn’t read this period. {inWords(error)}</p>
          <Button size="small" onClick={reload}>
            Try again
          </Button>
          <Button size="small" look="quiet" onClick={reset}>
            Reset dates
          </Button>
        </div>
      )}
      {stale && report && (
        <p role="status" className={styles.offline}>
          Offline · Showing the last saved reading for these dates.
        </p>
      )}
      {!report && !error && (
        <p role="status" className={styles.reading} aria-busy={!stale}>
          {stale ? 'Reconnect to read this period.' : 'Reading saved history…'}
        </p>
      )}
      {report && (
        <>
          {view === 'Overview' ? (
            <Overview report={report} picked={picked} onPick={setPicked} onInspect={inspect} />
          ) : (
            <HistoryHealth
              key={`${report.current.startDate} ${report.current.endDate}`}
              report={report}
              onInspect={inspect}
            />
          )}
          <HistoryDiagnosis
            key={`${report.current.startDate} ${report.current.endDate} ${report.previous.endDate}`}
            report={report}
            onOpenHealth={view === 'Overview' ? openHealth : null}
          />
          <Coverage report={report} />
          <HistoryEvidence
            report={report}
            tab={tabs[view]}
            setTab={(tab) => setTabs({ ...tabs, [view]: tab })}
            onInspect={inspect}
          />
        </>
      )}
    </section>
  );
}

interface OverviewProps {
  report: SiteHistory;
  picked: HistoryMetricKey | null;
  onPick(key: HistoryMetricKey): void;
  onInspect(date: string): void;
}

function Overview({ report, picked, onPick, onInspect }: OverviewProps) {
  const metric =
    historyMetrics.find(({ key }) => key === picked) ??
    historyMetrics.find(({ key }) => metricValue(report.current, key) !== null) ??
    historyMetrics[0]!;
  return (
    <>
      <WhoseFigures {...report} />
      <MetricChoice report={report} chosen={metric.key} onPick={onPick} />
      <HistoryPlot
        key={`${report.current.endDate} ${report.days}`}
        report={report}
        metric={metric}
        onInspect={onInspect}
      />
    </>
  );
}
