/*
 * Shows one comparison of a release: equal spans of days before and after it. changeOf decides
 * between two views. Without a change it tells when to check again, or that data is incomplete,
 * with the days known on each side; with one it shows the change and the clicks and impressions
 * behind it. The dates of both periods appear either way.
 */
import { windowLabel } from '#shared/history/history-metrics.ts';
import type { ExperimentCheckpoint, ExperimentPeriod } from '#shared/history/site-experiments.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, nullText, plural } from '../../../../components/format/figures.ts';
import { changeInWords, changeOf } from './experiment-rules.ts';
import styles from './site-experiments.module.css';

interface CheckpointProps {
  checkpoint: ExperimentCheckpoint;
  releaseId: number;
}

/** The clicks of some days before a release and as many after it, once all of them are final. */
export function Checkpoint({ checkpoint, releaseId }: CheckpointProps) {
  const { days, state, before, after, readyDate, otherReleases } = checkpoint;
  // Null unless the state is ready and both click counts are known. The non-null assertions on the
  // clicks below rest on that check, so loosening it in changeOf would let null through to the
  // formatters. Impressions are not covered by it and may still be null, hence nullText. As an
  // example, 8 clicks and then 7 give −1, the tone "down" and the words "−1 click", while 0 gets
  // no tone.
  const change = changeOf(checkpoint);
  // The focus mark combines release and days, so each checkpoint can be found on its own. A
  // tabIndex of −1 lets script focus the item without adding a stop for the Tab key.
  return (
    <li data-state={state} data-focus={inboxFocus.experiment(releaseId, days)} tabIndex={-1}>
      <h3 className="strong">{days} days</h3>
      {change === null ? (
        <>
          <p className="head">
            {state === 'waiting' ? `Check from ${formatCalendarDate(readyDate)}` : 'Incomplete data'}
          </p>
          <Coverage known={before.knownDays} days={days} side="before" />
          <Coverage known={after.knownDays} days={days} side="after" />
        </>
      ) : (
        <>
          <p className={styles.change} data-tone={change > 0 ? 'up' : change < 0 ? 'down' : undefined}>
            {changeInWords(change)}
          </p>
          <p>
            {formatInt(before.clicks!)} → {plural(after.clicks!, 'click')}
          </p>
          <p className="muted">
            {nullText(before.impressions, formatInt)} → {nullText(after.impressions, formatInt)} impressions
          </p>
        </>
      )}
      <dl className="small">
        <Period label="Before" period={before} />
        <Period label="After" period={after} />
      </dl>
      {otherReleases > 0 && (
        <p className="small muted">{plural(otherReleases, 'other site release')} in this period</p>
      )}
    </li>
  );
}

/**
 * The bar is hidden from screen readers because the text beside it gives the same figures.
 */
function Coverage({ known, days, side }: { known: number; days: number; side: 'before' | 'after' }) {
  return (
    <div className={styles.coverage}>
      <span className="small muted">
        {known}/{days} days {side}
      </span>
      <progress aria-hidden="true" value={known} max={days} />
    </div>
  );
}

function Period({ label, period }: { label: string; period: ExperimentPeriod }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{windowLabel(period)}</dd>
    </div>
  );
}
