import { Activity, ArrowUpRight, Info } from 'lucide-react';
import { useMemo } from 'react';
import { diagnoseHistory } from '#shared/history/diagnose-history.ts';
import type { HistoryFinding } from '#shared/history/history-diagnosis.ts';
import { dayLabel, windowLabel } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { LinkButton } from '../../../../components/pieces/button.tsx';
import { Fold } from '../fold.tsx';
import { eventNames } from '../signals/event-names.ts';
import styles from './history-diagnosis.module.css';

interface HistoryDiagnosisProps {
  report: SiteHistory;
  /** Null where the health is shown already */
  onOpenHealth: (() => void) | null;
}

/** What changed, in a sentence; the evidence folds out. */
export function HistoryDiagnosis({ report, onOpenHealth }: HistoryDiagnosisProps) {
  const { state, headline, next, findings, context, caveats } = useMemo(
    () => diagnoseHistory(report),
    [report],
  );
  return (
    <section aria-label="What changed" className={styles.diagnosis}>
      <Fold icon={state === 'insufficient' ? Info : Activity} title={headline} text={next} look="headline">
        <div className={styles.found}>
          <p className="muted">
            {windowLabel(report.previous)} compared with {windowLabel(report.current)}.
          </p>
          {findings.length > 0 && (
            <ul>
              {findings.map((finding, index) => (
                <Finding
                  key={finding.metric}
                  finding={finding}
                  hasTitle={index > 0 || finding.title !== headline}
                  hasNext={finding.next !== next}
                />
              ))}
            </ul>
          )}
          {context.length > 0 && (
            <p>
              Also recorded during these dates ·{' '}
              {context
                .map(({ date, kind }) => `${dayLabel(date)} ${eventNames[kind].toLowerCase()}`)
                .join(' · ')}
              .
            </p>
          )}
          {caveats.map((caveat) => (
            <p key={caveat} className="muted">
              {caveat}
            </p>
          ))}
        </div>
      </Fold>
      {onOpenHealth && (
        <LinkButton data-offline-ok="" onClick={onOpenHealth}>
          Health timeline
          <ArrowUpRight />
        </LinkButton>
      )}
    </section>
  );
}

interface FindingProps {
  finding: HistoryFinding;
  hasTitle: boolean;
  hasNext: boolean;
}

function Finding({ finding: { title, detail, next }, hasTitle, hasNext }: FindingProps) {
  return (
    <li>
      <div>
        {hasTitle && <b className="strong">{title}</b>}
        <p className="num">{detail}</p>
      </div>
      {hasNext && <p className="muted">{next}</p>}
    </li>
  );
}
