/*
 * Shows the result of a dry run and, where it holds a preview, lets the owner confirm the paid
 * run. After that the run is followed to its end, and its job is put into a sentence. Without a
 * preview there is nothing to confirm, so only the estimate, the daily remainder and any note
 * appear.
 */
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { nullText } from '../../../../components/format/figures.ts';
import { formatMicros } from '../../../../components/format/money.ts';
import { fromSavedAnswers } from '../../../../components/paid/from-saved-answers.ts';
import { PaidConfirmPanel } from '../../../../components/paid/paid-confirm-panel.tsx';
import { usePaidRun } from '../../../../components/paid/use-paid-run.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { jobNumber } from '../../../../jobs/job-result.ts';

/**
 * Shared with the composer, so that pricing and running a batch fail with the same words.
 */
export const BATCH_FAILED = 'Multi-sample AI Visibility run failed.';

interface BatchPriceProps {
  price: BridgeResult<'visibility.runBatch'>;
  onClose: () => void;
}

/** What a batch would cost: to be confirmed, or why it can't be. */
export function BatchPrice({ price, onClose }: BatchPriceProps) {
  const follow = usePaidRun();
  const { preview, isCostProofRun, note } = price;
  const samples = nullText(price.samplesPerPrompt);
  if (!preview) {
    return (
      <Banner tone={price.allowed ? 'pass' : 'fail'}>
        <span className="mono">
          {isCostProofRun ? '2-prompt cost check' : `Run of ${samples} sample(s) a prompt`} estimate:{' '}
          <b className="strong">{formatMicros(price.estimatedMicros)}</b>
          {` · Daily left: ${formatMicros(price.dailyRemainingMicros)}`}
          {note && ` · ${note}`}
        </span>
      </Banner>
    );
  }
  // The key gives each new preview a fresh panel, so no state of the panel carries over from an
  // earlier price.
  return (
    <PaidConfirmPanel
      key={preview.previewId}
      preview={preview}
      title={isCostProofRun ? '2-prompt cost proof' : `N=${samples} AI visibility batch`}
      onCancel={onClose}
      onConfirmed={(run) => {
        // Closes the price at once, without waiting for the job; the following goes on unawaited.
        onClose();
        void follow(run, {
          queued: isCostProofRun
            ? 'Cost check (2 prompts) queued…'
            : 'Multi-sample LLM visibility batch queued…',
          outcome: (job) => {
            const saved = fromSavedAnswers(
              isCostProofRun ? 'Cost check (2 prompts)' : 'Multi-sample LLM visibility batch',
              job,
            );
            // If the job was met from saved answers, that text is the outcome, and no tasks or
            // charge are reported.
            if (saved) return saved;
            const tasks = nullText(jobNumber(job, 'submittedTasks'));
            const charged = formatMicros(jobNumber(job, 'actualMicros'));
            return isCostProofRun
              ? `Cost check (2 prompts) sent (${tasks} task(s), charged ${charged}). Collect receipts once ready.`
              : `Submitted ${tasks} multi-sample (${samples}×) LLM visibility tasks · charged ${charged}.`;
          },
          failed: BATCH_FAILED,
        });
      }}
    />
  );
}
