import { paidPreviewSchema } from '#shared/daemon-registry/paid-preview.ts';

/** The price of a paid run, to be confirmed; null when there is nothing to pay, or the run is on its way already. */
export const previewToConfirm = paidPreviewSchema.nullable().default(null);
