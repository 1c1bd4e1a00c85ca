/*
 * Shows the price of a search results check in one of two forms. With a preview it becomes a panel
 * to confirm, and a confirmed run is followed until its outcome can be told. Without one it is a
 * plain line of figures with nothing to confirm.
 */
import type { DfsDryRun } from '#bridge/records/dfs-dry-run.ts';
import { nullText } from '../../../../components/format/figures.ts';
import { formatMicros } from '../../../../components/format/money.ts';
import { fromSavedAnswers } from '../../../../components/paid/from-saved-answers.ts';
import { PaidConfirmPanel } from '../../../../components/paid/paid-confirm-panel.tsx';
import { usePaidRun } from '../../../../components/paid/use-paid-run.ts';
import { jobNumber } from '../../../../jobs/job-result.ts';
import { PROVIDER_FAILED } from '../use-provider.ts';

const TITLE = 'Search results and AI Overview check';

/** What a check of all tracked searches would cost, to be confirmed. */
export function OverviewPrice({ price, onClose }: { price: DfsDryRun; onClose: () => void }) {
  // Called ahead of the early return, since hooks have to run in the same order on each render.
  const follow = usePaidRun();
  if (!price.preview) {
    return (
      <p className="num">
        Estimate: <b className="strong">{formatMicros(price.estimatedMicros)}</b>
        {` · Cache hits: ${nullText(price.cacheHits)} · Misses: ${nullText(price.cacheMisses)}`}
        {` · Daily remaining: ${formatMicros(price.dailyRemainingMicros)}`}
      </p>
    );
  }
  return (
    <PaidConfirmPanel
      key={price.preview.previewId}
      preview={price.preview}
      title={TITLE}
      onCancel={onClose}
      onConfirmed={(run) => {
        // The price is closed first, and the run is then followed without waiting for it here.
        onClose();
        void follow(run, {
          queued: `${TITLE} queued…`,
          // The words for saved answers win. Only when there are none does the message name the
          // amount charged.
          outcome: (job) =>
            fromSavedAnswers(TITLE, job) ??
            `${TITLE} queued · charged ${formatMicros(jobNumber(job, 'actualMicros'))}.`,
          failed: PROVIDER_FAILED,
        });
      }}
    />
  );
}
