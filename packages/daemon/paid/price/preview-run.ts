import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { PaidPreview, PaidPreviewMethod, PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { Stored } from '../../service-context.ts';
import { deleteLapsedPreviews, savePreview } from '../previews.ts';
import { capsFor } from '../spend-caps.ts';
import { priceOf } from './price-of.ts';

/** Long enough to think it over, and too short for prices to change. */
const HOLDS_MS = 30 * MINUTE_MS;

export interface RunToPrice {
  method: PaidPreviewMethod;
  /** Null for a prospect that is yet to be added. */
  site: SiteRow | null;
  payload: PaidRunPayload;
  asked: object;
}

/** Prices a payload and keeps it, so that a confirmation sends exactly this. Nothing is sent or charged. */
export function previewRun(
  { stores }: Stored,
  { method, site, payload, asked }: RunToPrice,
  { estimatedMicros } = priceOf({ stores }, payload),
): PaidPreview {
  const { control } = stores;
  const now = new Date();
  const preview: PaidPreview = {
    previewId: `preview_${uuidv7()}`,
    method,
    siteUid: site?.site_uid ?? null,
    payload,
    estimatedMicros,
    createdAt: isoUtcNow(now),
    expiresAt: isoUtcNow(new Date(now.getTime() + HOLDS_MS)),
    caps: capsFor({ stores }, site, estimatedMicros),
  };
  deleteLapsedPreviews(control);
  savePreview(control, { preview, asked: { ...asked }, job: null, result: null });
  return preview;
}
