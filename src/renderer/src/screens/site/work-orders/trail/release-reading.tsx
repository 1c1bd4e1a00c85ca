/*
 * Presents the verdict on the release linked to an order, or the reason why there is none to show
 * yet. Whether it may be seen is decided by visibleVerdict, not here. A visible verdict is put
 * into words by the shared read-back helpers, set beside the click windows, and followed by a
 * button that opens the release in the site's timeline.
 */
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import {
  explainReadBack,
  formatPValue,
  type ReadBackMetricTest,
  readBackMetricLabel,
  readBackTestLabel,
} from '#shared/releases/read-back-text.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import styles from './evidence.module.css';
import { SearchWindows } from './search-windows.tsx';
import { visibleVerdict } from './trail-steps.ts';

interface ReleaseReadingProps {
  order: TrailOrder;
  siteUid: string;
}

/** Whether the change worked, as far as the search figures can tell. */
export function ReleaseReading({ order, siteUid }: ReleaseReadingProps) {
  // Null covers more than a missing verdict: one that exists is also held back while a page has
  // not passed or the stage does not fit. The order's own reason is shown instead.
  const verdict = visibleVerdict(order);
  if (!verdict) {
    return (
      <>
        <h3 className="head">Verdict pending</h3>
        <p>{order.reason}</p>
      </>
    );
  }
  return <Reading verdict={verdict} stage={order.stage} siteUid={siteUid} />;
}

/**
 * Takes the stage and not the whole order, since the verdict has been settled by the time this is
 * drawn.
 */
interface ReadingProps extends Pick<TrailOrder, 'stage'> {
  verdict: ReleaseVerdictCard;
  siteUid: string;
}

function Reading({ verdict, stage, siteUid }: ReadingProps) {
  // May be empty, in which case the button is left out altogether.
  const openTarget = useOpenTarget();
  // Each of these parts may be absent, and its paragraph goes with it. A provisional reading names
  // the day of its final window only if readyDate is known.
  const { headline, missing, readiness, provisional, decidedBy } = explainReadBack(verdict);
  const { releaseId, readyDate, signedAt } = verdict;
  // A verdict marked signed_legacy shows its own stored summary in place of the headline worked
  // out above. The sign-off time needs the signed stage as well as a date. In review the button
  // becomes the primary one and asks for the verdict to be reviewed; otherwise it merely opens the
  // release.
  return (
    <div className={styles.sides}>
      <div>
        <div className={styles.badges}>
          <h3 className="head">{verdict.label}</h3>
          <StatusBadge {...verdictMeta(verdict.verdict)} />
        </div>
        {provisional && (
          <p className="caution">
            <b>Provisional</b>
            {readyDate && ` · Final window ${formatCalendarDate(readyDate)}`}
          </p>
        )}
        <p className={styles.because}>
          {verdict.evidenceSource === 'signed_legacy' ? verdict.summary : headline}
        </p>
        {missing.length > 0 && (
          <ul className={styles.missing}>
            {missing.map((line, index) => (
              <li key={index}>{line}</li>
            ))}
          </ul>
        )}
        {readiness && <p>{readiness}</p>}
        {decidedBy && <p className="small muted">{decidingTest(decidedBy)}</p>}
        {stage === 'signed' && signedAt && <p className="muted">Signed off {formatTimestamp(signedAt)}</p>}
        {openTarget && (
          <Button
            {...(stage === 'review' && { look: 'primary' })}
            arrow
            data-offline-ok=""
            onClick={() =>
              openTarget({ view: 'site', siteUid, lens: 'timeline', focus: inboxFocus.release(releaseId) })
            }
          >
            {stage === 'review' ? 'Review verdict' : 'Open release'}
          </Button>
        )}
      </div>
      <SearchWindows verdict={verdict} />
    </div>
  );
}

/**
 * Names the metric and test that decided the verdict, and adds the p-value if there is one to
 * print. A formatted "0.03" with alpha 0.05 ends in "p = 0.03 (threshold 0.05)".
 */
function decidingTest({ metric, test, p_value, alpha }: ReadBackMetricTest): string {
  const p = formatPValue(p_value);
  const named = `${readBackMetricLabel(metric)} · ${readBackTestLabel(test)}`;
  if (p === null) return named;
  // A value that already starts with "<" gets no equals sign: "<0.001" reads "p <0.001", not "p =
  // <0.001".
  return `${named} · p ${p.startsWith('<') ? p : `= ${p}`} (threshold ${alpha})`;
}
