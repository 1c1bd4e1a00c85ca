/*
 * Shows the answer to a dry run of a map grid in one of two ways. Without a preview there is
 * nothing to confirm, so a banner gives the price, the daily headroom and any reason. With a
 * preview the confirmation panel appears, and once confirmed it closes and the run is followed
 * through to its notices.
 */
import type { BridgeRequest } from '#bridge/bridge-types.ts';
import type { DfsDryRun } from '#bridge/records/dfs-dry-run.ts';
import { formatMicros } from '../../../components/format/money.ts';
import { fromSavedAnswers } from '../../../components/paid/from-saved-answers.ts';
import { PaidConfirmPanel } from '../../../components/paid/paid-confirm-panel.tsx';
import { usePaidRun } from '../../../components/paid/use-paid-run.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { jobNumber } from '../../../jobs/job-result.ts';

/**
 * A price together with the exact request it was asked for; the texts below are built from this
 * request.
 */
export interface PricedGrid {
  request: Pick<BridgeRequest<'geoGrid.run'>, 'queryText' | 'gridSize' | 'radiusKm' | 'mode'>;
  price: DfsDryRun;
}

/**
 * Shared with the controls, so that pricing, collecting and following a run fail with the same
 * words.
 */
export const GRID_FAILED = 'Maps grid run failed.';

/** What a map grid would cost, to be confirmed. */
export function GridPrice({ request, price, onClose }: PricedGrid & { onClose: () => void }) {
  const follow = usePaidRun();
  const { queryText, gridSize, radiusKm, mode } = request;
  const size = `${gridSize}×${gridSize}`;
  const { preview, allowed, reason } = price;
  if (!preview) {
    return (
      <Banner tone={allowed ? 'pass' : 'fail'}>
        <span className="mono">
          {`${size} ${mode} for "${queryText}" (${radiusKm} km): price `}
          <b>{formatMicros(price.estimatedMicros)}</b>
          {` · Daily headroom: ${formatMicros(price.dailyRemainingMicros)}`}
          {reason && ` · ${reason}`}
        </span>
      </Banner>
    );
  }
  // Made before the panel closes, as the notices of the run still need it afterwards.
  const label = `${size} Maps grid (${mode}) for "${queryText}"`;
  return (
    <PaidConfirmPanel
      key={preview.previewId}
      preview={preview}
      title={`${size} Maps grid for "${queryText}"`}
      onCancel={onClose}
      onConfirmed={(run) => {
        // Closing comes first and following isn't awaited, so the panel doesn't stay open while
        // the job runs.
        onClose();
        void follow(run, {
          queued: `Queued ${label}.`,
          repeated: `${label} was already confirmed; following that run.`,
          // An outcome that came from saved answers has its own text; otherwise the charge is read
          // from the finished job, not from the estimate.
          outcome: (job) =>
            fromSavedAnswers(label, job) ??
            `${label} sent · charged ${formatMicros(jobNumber(job, 'actualMicros'))}.`,
          failed: GRID_FAILED,
        });
      }}
    />
  );
}
