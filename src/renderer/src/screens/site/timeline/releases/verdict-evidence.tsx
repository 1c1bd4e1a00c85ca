/*
 * Explains the verdict of one release, or what it still waits for. The metrics pass through
 * explainReadBack, which gives the headline, the missing items, the readiness and the deciding
 * test; the latter goes on to MetricTests to mark its row. The tests and the method share one
 * disclosure, so neither shows for a release without tests.
 */
import type { ReadBackMetrics, ReleaseCard } from '#bridge/records/release-card.ts';
import { explainReadBack } from '#shared/releases/read-back-text.ts';
import { formatCalendarDate, formatGscDate } from '../../../../components/format/dates.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { MetricTests } from './metric-tests.tsx';
import styles from './release-list.module.css';

/** Why a release has its verdict, or what is still missing for one. */
export function VerdictEvidence({ release }: { release: ReleaseCard }) {
  const { verdict, metrics } = release;
  // Everything below reads from the metrics, so a release without them ends here.
  if (!metrics) {
    return (
      <p className={`${styles.evidence} muted`}>
        <span>
          <NullValue reason="Read-back not evaluated yet" /> No read-back evaluated for this release yet.
        </span>
      </p>
    );
  }
  // An absent date becomes null, so that explainReadBack and the badge deal with one kind of
  // missing.
  const { readyDate = null, evidenceSource, provisionalSignedVerdict: signedBefore, metricTests } = metrics;
  // The verdict and the date come after the spread, so that they win over fields of the same name
  // in the metrics. A release without a verdict is explained as waiting_gsc_lag.
  const { headline, decidedBy, missing, readiness, provisional } = explainReadBack({
    ...metrics,
    verdict: verdict ?? 'waiting_gsc_lag',
    readyDate,
  });
  // The badge needs the date as well as the provisional state, since it names the day. A
  // signed_legacy release keeps the summary stored with it in place of the headline worked out
  // now; the other parts still come from explainReadBack.
  return (
    <div className={styles.evidence} data-evidence={evidenceSource}>
      {provisional && readyDate && (
        <StatusBadge tone="warn" label={`Provisional · final ${formatGscDate(readyDate)}`} />
      )}
      {evidenceSource === 'reevaluated' && signedBefore && (
        <p className="small muted">
          Signed off provisionally as {verdictMeta(signedBefore).label}; re-evaluated on the full window.
        </p>
      )}
      <p className={styles.headline}>{evidenceSource === 'signed_legacy' ? metrics.summary : headline}</p>
      {missing.length > 0 && (
        <div className={styles.missing}>
          <p className="small muted">Still missing</p>
          <ul>
            {missing.map((line, index) => (
              <li key={index}>{line}</li>
            ))}
          </ul>
        </div>
      )}
      {readiness && <p>{readiness}</p>}
      {metricTests.length > 0 && (
        <Disclosure className="small" summary="Details: each metric's test">
          <MetricTests tests={metricTests} decidedBy={decidedBy} blockers={metrics.blockers} />
          <Method {...metrics} />
        </Disclosure>
      )}
    </div>
  );
}

/**
 * The two parts are independent: either can be missing, and nothing at all is drawn when both are.
 */
function Method({
  methodSummary,
  siteFinalDataDate,
}: Pick<ReadBackMetrics, 'methodSummary' | 'siteFinalDataDate'>) {
  return (
    <>
      {methodSummary && <p className="muted">{methodSummary}</p>}
      {siteFinalDataDate && (
        <p className="muted">
          Days with no rows count as zero up to the site's final Search Console date,{' '}
          {formatCalendarDate(siteFinalDataDate)} (Pacific time).
        </p>
      )}
    </>
  );
}
