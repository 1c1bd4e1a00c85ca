import { isDeepStrictEqual } from 'node:util';
import type { JobKind } from '#engine/storage/control/jobs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { PaidConfirmResult } from '#shared/daemon-registry/outputs/dfs-runs.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { PaidPreview, PaidPreviewMethod, PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { auditPayload, isPaidAudit } from '../../prospects/audit-payload.ts';
import { findProspect, saveProspect } from '../../prospects/prospect-site.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { requirePreview, type SavedPreview, savePreview } from '../previews.ts';
import { dfsPayload } from '../price/dfs-payload.ts';
import { batchPayload } from '../price/price-batch.ts';
import { gridPayload } from '../price/price-grid.ts';
import { priceOf } from '../price/price-of.ts';
import { requireDataForSeoLogin } from '../require-dataforseo-login.ts';
import { capsFor, goesOverCaps } from '../spend-caps.ts';

interface PaidMethod {
  job: Extract<JobKind, 'dfs_run' | 'geo_grid' | 'visibility_batch' | 'prospect_audit'>;
  /** Works the payload out once more, as the method did when it was asked for the price. */
  payload: (service: ServiceContext, site: SiteRow, asked: Record<string, unknown>) => PaidRunPayload;
}

/** The methods whose prices can be confirmed. */
const METHODS: Record<PaidPreviewMethod, PaidMethod> = {
  'runs.dfs': {
    job: 'dfs_run',
    payload: (service, site, asked) => dfsPayload(service, site, asked as DaemonInput<'runs.dfs'>),
  },
  'geoGrid.run': {
    job: 'geo_grid',
    payload: (service, site, asked) => gridPayload(service, site, asked as DaemonInput<'geoGrid.run'>),
  },
  'visibility.runBatch': {
    job: 'visibility_batch',
    payload: (service, site, asked) =>
      batchPayload(service, site, asked as DaemonInput<'visibility.runBatch'>),
  },
  'prospect.audit': {
    job: 'prospect_audit',
    payload: (_service, _site, asked) => auditPayload(asked as DaemonInput<'prospect.audit'>),
  },
};

/** Refuses a confirmation whose job could only fail for want of a login. */
export async function requireLoginFor(service: ServiceContext, previewId: string): Promise<void> {
  const { preview, job } = requirePreview(service.stores.control, previewId);
  const isFree = preview.payload.kind === 'prospect_audit' && !isPaidAudit(preview.payload);
  if (job === null && !isFree) await requireDataForSeoLogin(service);
}

/**
 * Starts what a preview priced, once. Nothing here waits between the look at the preview and its being taken, so two
 * confirmations can't both find it free.
 */
export function confirmPreview(service: ServiceContext, previewId: string, actor: string): PaidConfirmResult {
  const { control } = service.stores;
  const saved = requirePreview(control, previewId);
  const { method, payload } = saved.preview;
  if (saved.job) {
    const job = service.jobs.find(saved.job.id) ?? forgottenJob(saved, saved.job);
    return { previewId, method, job, deduplicated: true };
  }
  const { job: kind } = assertStillHolds(service, saved);
  // Only now is a prospect worth keeping.
  const siteUid =
    payload.kind === 'prospect_audit'
      ? saveProspect(service.stores, payload).site_uid
      : saved.preview.siteUid;
  const confirmed = { ...saved, preview: { ...saved.preview, siteUid } };
  savePreview(control, confirmed);
  // Should the service end before the job is noted, the job itself notes it before it sends anything.
  const { job, deduplicated } = service.jobs.start(kind, {
    payload: { previewId },
    actor,
    siteUid,
    idempotencyKey: previewId,
  });
  savePreview(control, { ...confirmed, job });
  return { previewId, method, job, deduplicated };
}

function assertStillHolds(service: ServiceContext, { preview, asked }: SavedPreview): PaidMethod {
  const { previewId, method, siteUid, payload, createdAt, expiresAt } = preview;
  const known = METHODS[method];
  const now = Date.now();
  // The clock may have been set back since.
  if (now >= Date.parse(expiresAt) || now < Date.parse(createdAt)) {
    throw priceAgain('This price has lapsed, so nothing was sent.', { reason: 'preview_expired', previewId });
  }
  const { workspace } = service.stores;
  const site =
    payload.kind === 'prospect_audit'
      ? findProspect(workspace, payload.domain)
      : requireSite(workspace, { siteUid: siteUid ?? undefined });
  const price = priceOf(service, payload);
  // The payload of an audit follows from the request alone: its site may be yet to be added.
  const isSame = isDeepStrictEqual(known.payload(service, site as SiteRow, asked), payload);
  if (!isSame || price.estimatedMicros > preview.estimatedMicros) {
    throw priceAgain('What this price was worked out from has changed since, so nothing was sent.', {
      reason: 'preview_changed',
      previewId,
    });
  }
  assertUnderCaps(service, site, preview);
  return known;
}

function assertUnderCaps(
  { stores }: Stored,
  site: SiteRow | null,
  { caps, estimatedMicros }: PaidPreview,
): void {
  const { exceeds } = capsFor({ stores }, site, estimatedMicros);
  const over = [...new Set([...caps.exceeds, ...exceeds])];
  if (over.length > 0) throw goesOverCaps(over, estimatedMicros);
}

function priceAgain(message: string, details: Record<string, unknown>): AppError {
  return new AppError('conflict', message, details, 'Price the run again, then confirm the new price.');
}

/** A job whose own record was deleted long after it ended. */
function forgottenJob({ result }: SavedPreview, job: JobView): JobView {
  return { ...job, state: result ? 'succeeded' : 'interrupted', terminal: true, result };
}
