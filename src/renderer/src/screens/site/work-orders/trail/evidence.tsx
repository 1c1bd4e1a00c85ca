/*
 * Shows one order's evidence: a summary on top, a row of step buttons, and the reading of one step
 * below. The step shown is the one the user picked or, failing that, the one the order's stage
 * points to. Live checks and deployment confirmations from the step components both come back here
 * and run through one recorder, which allows one at a time and shares its pending marker and error
 * banner with the steps. After a success the pick is dropped, so the view follows the order again.
 */
import { Check, CircleAlert } from 'lucide-react';
import { useState } from 'react';
import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import type { InvestigationWindow } from '#shared/search/investigation-source.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { DeploymentStep } from './deployment-step.tsx';
import styles from './evidence.module.css';
import { type Expected, LiveStep } from './live-step.tsx';
import { ReleaseReading } from './release-reading.tsx';
import { SourceStep } from './source-step.tsx';
import { SubmissionStep } from './submission-step.tsx';
import { currentStep, type StepId, stageLabel, steps } from './trail-steps.ts';

interface EvidenceProps {
  order: TrailOrder;
  siteUid: string;
  /** Nothing can be recorded while what is shown may be out of date. */
  disabled: boolean;
  /**
   * Handed on to the submission step, which calls it with this order's own id.
   */
  onOpenOrder: (id: string) => void;
}

/** One order's proofs, a step at a time. What is missing is recorded here. */
export function Evidence({ order, siteUid, disabled, onOpenOrder }: EvidenceProps) {
  // Null means to follow the order. Storing the current step's id instead would pin the view there
  // when the order moves on.
  const [chosen, setChosen] = useState<StepId | null>(null);
  /** The page that is looked at, or the deployment */
  const [pending, setPending] = useState<string | null>(null);
  // Checks and confirmations share this one act, so its busy state blocks both and its error shows
  // in the banner above whichever step is open.
  const act = useAct('Could not record this evidence. Refresh the trail and try again.', {
    on: `evidence ${siteUid}`,
    inPlace: true,
  });
  const notices = useNotices();
  const current = currentStep(order);
  const shown = chosen ?? current;
  // Joins the caller's block with a recording under way; the guard in record and the forms below
  // read the same value.
  const isBusy = disabled || act.isBusy;
  const ids = { siteUid, workOrderId: order.id };

  // The marker is set before the work and cleared after it, whether or not it succeeded. A result
  // that is not truthy leaves the chosen step open, so the user stays beside the error and can try
  // again.
  async function record(what: string, work: () => Promise<unknown>) {
    if (isBusy) return;
    setPending(what);
    // An earlier check that took long may have ended only here.
    notices.clear();
    if (await act.run(work)) setChosen(null);
    setPending(null);
  }
  // The page's address doubles as the pending marker; the live step compares it with each page's
  // url to find the button that reads as checking. Expected adds just the fields which that page
  // requires.
  const check = (url: string, expected: Expected) =>
    record(url, () => invoke('canary.verify', { ...ids, url, scheduleUrlInspection72h: false, ...expected }));
  const confirm = (date: string) => {
    // Release and merge commit are taken from the order as shown, with null for a release that
    // does not exist yet, so the owner types nothing but the day.
    const deployment: BridgeInput<'workOrders.confirmDeployment'> = {
      ...ids,
      releaseId: order.release?.id ?? null,
      commitSha: order.mergeCommit,
      date,
    };
    return record('deployment', () => invoke('workOrders.confirmDeployment', deployment));
  };

  // Steps that are neither failed nor done show their number, counted from 1. The button back to
  // the current step sets null, not that step's id, so that following resumes. The final marking
  // needs both the verdict step in view and a signed stage; a signed order read at an earlier step
  // does not get it.
  return (
    <>
      <Summary order={order} />
      <div role="group" className={styles.steps} aria-label="Evidence by stage" data-offline-ok="">
        {steps(order).map(({ id, name, info, state }, index) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === shown}
            data-state={state}
            onClick={() => setChosen(id)}
          >
            <span className={styles.node}>
              {state === 'failed' ? <CircleAlert /> : state === 'done' ? <Check /> : index + 1}
            </span>
            <b>{name}</b>
            <span className="small num">
              {state === 'failed' && 'Failed · '}
              {info}
            </span>
          </button>
        ))}
      </div>
      <div
        className={styles.reading}
        aria-busy={pending !== null}
        data-final={shown === 'verdict' && order.stage === 'signed' ? '' : undefined}
      >
        {act.error && <Banner tone="fail">{act.error}</Banner>}
        {shown === 'source' && <SourceStep source={order.source} />}
        {shown === 'submission' && <SubmissionStep order={order} onOpenOrder={onOpenOrder} />}
        {shown === 'deployment' && (
          <DeploymentStep
            order={order}
            disabled={isBusy}
            pending={pending === 'deployment'}
            onConfirm={confirm}
          />
        )}
        {shown === 'live' && <LiveStep order={order} disabled={isBusy} pending={pending} onCheck={check} />}
        {shown === 'verdict' && <ReleaseReading order={order} siteUid={siteUid} />}
        {shown !== current && (
          <Button size="small" data-offline-ok="" onClick={() => setChosen(null)}>
            Back to current step
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * Stages left out here fall back to the data tone in the summary.
 */
const STAGE_TONES: Partial<Record<TrailOrder['stage'], 'fail' | 'warn'>> = {
  failed: 'fail',
  blocked: 'warn',
};

/**
 * Stays above the steps whichever one is open. The reason is a status region, so a screen reader
 * can announce it when it changes. A frozen release without an end date still gets its badge,
 * worded without a day. The loss figures appear only if a comparison was saved with the order, and
 * the 28-day pair only if that comparison has one.
 */
function Summary({ order }: { order: TrailOrder }) {
  const { stage, release, reason, source } = order;
  return (
    <header className={styles.summary}>
      <div>
        <div className={styles.badges}>
          <StatusBadge tone={STAGE_TONES[stage] ?? 'data'} label={stageLabel(order)} />
          {release?.frozen && (
            <StatusBadge
              tone="warn"
              icon="freeze"
              label={
                release.freezeUntil
                  ? `Frozen until ${formatCalendarDate(release.freezeUntil)}`
                  : 'Route frozen'
              }
            />
          )}
        </div>
        <p className="title" role="status">
          {reason}
        </p>
      </div>
      {source && (
        <div className={`small muted num ${styles.loss}`}>
          <p>Original loss · {source.path}</p>
          <TwoWindows comparison={source} />
          {source.supporting28Days && (
            <>
              <p>Supporting 28-day comparison</p>
              <TwoWindows comparison={source.supporting28Days} />
            </>
          )}
        </div>
      )}
    </header>
  );
}

/**
 * Serves both the original comparison and its 28-day support. Each line is keyed by its start day,
 * so the two windows have to begin on different days.
 */
function TwoWindows({ comparison }: { comparison: InvestigationWindow }) {
  const { preStart, preEnd, preClicks, postStart, postEnd, postClicks } = comparison;
  // As const keeps each row a tuple; as plain arrays, dates and clicks would merge into one type
  // and the formatters below would not accept them.
  const rows = [
    [preStart, preEnd, preClicks],
    [postStart, postEnd, postClicks],
  ] as const;
  return rows.map(([start, end, clicks]) => (
    <p key={start}>
      {formatCalendarDate(start)} – {formatCalendarDate(end)} ·{' '}
      <span className="strong">{formatInt(clicks)} clicks</span>
    </p>
  ));
}
