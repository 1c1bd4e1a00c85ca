/*
 * Shows the answer to a price request and lets the user confirm or drop it. The words depend on
 * paidChecks: two of its values mean a free look, and anything else is priced by mode. While a
 * confirmation is pending, setConfirming locks the form above. Confirming clears the price first
 * and then follows the run, reporting its outcome in notices. Cancelling clears the price and
 * nothing more.
 */
import { useEffect, useRef } from 'react';
import type { ProspectAuditResult } from '#bridge/calls/prospect-calls.ts';
import { formatMicros, formatMicrosCompact } from '../../../components/format/money.ts';
import { PaidConfirmPanel } from '../../../components/paid/paid-confirm-panel.tsx';
import { usePaidRun } from '../../../components/paid/use-paid-run.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { jobNumber, jobString } from '../../../jobs/job-result.ts';
import styles from './teardown-form.module.css';
import type { Teardown } from './use-teardown.ts';

interface TeardownPriceProps {
  teardown: Teardown;
  price: ProspectAuditResult;
}

/** What the teardown would cost, to be confirmed. */
export function TeardownPrice({ teardown, price }: TeardownPriceProps) {
  const { preview, mode, paidChecks } = price;
  const { invalidatePrice, setConfirming } = teardown;
  const area = useRef<HTMLDivElement>(null);
  const follow = usePaidRun();
  // Runs once per mount, which the key in TeardownForm makes once per preview. With 'nearest' the
  // page doesn't move if the panel is already in view.
  useEffect(() => {
    area.current?.scrollIntoView({ block: 'nearest' });
  }, []);

  // Both cases cost nothing but are explained differently in the banner; the confirm panel treats
  // them alike.
  const isFree = paidChecks === 'free_only' || paidChecks === 'not_set_up';
  // Taken from the priced answer and not from the form, so the words match what will be run.
  const modeWord = mode === 'live' ? 'Fast Live' : 'Budget Queued';

  // The type is read off the panel's own prop, so a change to what it hands over shows up here as
  // a type error.
  const followConfirmedAudit: Parameters<typeof PaidConfirmPanel>[0]['onConfirmed'] = (run) => {
    const runMode = isFree ? 'Free look' : modeWord;
    // Takes this panel off the form, so the same price isn't offered again, and raises the
    // revision so that an answer still on its way is ignored. The messages below use the runMode
    // already worked out.
    invalidatePrice();
    void follow(run, {
      queued: `Teardown queued (${runMode}). Nothing is charged until it runs.`,
      repeated: 'This price was already confirmed; following that teardown.',
      outcome(job) {
        const pitch = jobString(job, 'pitchHtmlPath');
        // A missing pitch path leaves a falsy entry, which the filter removes before joining; the
        // other three sentences remain.
        return [
          `Teardown finished (${runMode}).`,
          `Cost ${formatMicros(jobNumber(job, 'actualMicros'))}.`,
          pitch && `Pitch saved to ${pitch}.`,
          "Open the prospect's details below for the results.",
        ]
          .filter(Boolean)
          .join(' ');
      },
      failed: 'The teardown failed.',
    });
  };
  // Only an explicit false counts as refused, so a price without that field gets the pass tone.
  // The confirm panel depends on a preview alone: without one there is a banner and nothing to
  // confirm.
  return (
    <div ref={area} className={styles.price}>
      <Banner tone={price.allowed === false ? 'fail' : 'pass'}>
        {paidChecks === 'free_only' ? (
          'Free look only: no DataForSEO check is priced or sent. It costs US$0.'
        ) : paidChecks === 'not_set_up' ? (
          'DataForSEO is not set up, so there is no DataForSEO price: only the free look runs, for US$0.'
        ) : (
          <>
            Price check ({modeWord}): <b className="strong">{formatMicros(price.estimatedMicros)}</b>
            {` · left today ${formatMicrosCompact(price.dailyRemainingMicros)}`}
            {` · per-run cap ${formatMicrosCompact(price.runCapMicros)}`}
            {price.allowed === false && ' · Refused: over a spend cap, so it will not run.'}
          </>
        )}
      </Banner>
      {preview && (
        <PaidConfirmPanel
          preview={preview}
          title={isFree ? 'free look at the prospect' : `${modeWord} prospect teardown`}
          freeOnly={isFree}
          onPendingChange={setConfirming}
          onConfirmed={followConfirmedAudit}
          onCancel={invalidatePrice}
        />
      )}
    </div>
  );
}
