import type { ProspectAuditResult } from '#shared/daemon-registry/outputs/prospects.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { type AuditPayload, isPaidAudit } from '../../prospects/audit-payload.ts';
import { takeFreeLook } from '../../prospects/free-look.ts';
import { makePitch } from '../../prospects/make-pitch.ts';
import { requireSite } from '../../sites/require-site.ts';
import { countResults } from '../collect/owed-pitches.ts';
import { requirePreview, savePreview } from '../previews.ts';
import { spendHeadroom } from '../spend-headroom.ts';
import { runConfirmed, takePreview } from './run-confirmed.ts';

/**
 * The job that a confirmed audit of a prospect starts: a look at the site, what was agreed to be paid for, and a page to
 * send. The results of queued checks come later, and then the page is written anew.
 */
export async function runAudit(
  request: { previewId: string },
  helpers: JobHelpers,
): Promise<ProspectAuditResult> {
  const { service, jobId, progress } = helpers;
  const { control, workspace } = service.stores;
  const { preview } = takePreview(service, request.previewId, jobId);
  const audit = preview.payload as AuditPayload;
  const site = requireSite(workspace, { siteUid: preview.siteUid ?? undefined });
  const isPaid = isPaidAudit(audit);
  progress({ label: `Looking at ${site.domain}` });
  const look = await takeFreeLook(site, audit, helpers);
  // The look may have corrected its address.
  const seen = requireSite(workspace, { siteUid: site.site_uid });
  // Whatever becomes of the paid checks, there is something to send already.
  const write = () => makePitch(service, seen, look, countResults(service, jobId).come);
  const bought = isPaid
    ? await runConfirmed(request, helpers).catch(async (error) => {
        await write();
        throw error;
      })
    : null;
  const pitch = await write();
  const result: ProspectAuditResult = {
    dryRun: false,
    mode: audit.mode,
    siteUid: site.site_uid,
    slug: site.slug,
    runId: look.runId,
    estimatedMicros: preview.estimatedMicros,
    actualMicros: bought?.actualMicros ?? 0,
    headroom: spendHeadroom(service),
    pitchHtmlPath: pitch.path,
    pitchPdfPath: null,
    summary: pitch.summary,
    paidChecks: isPaid ? 'included' : 'free_only',
  };
  savePreview(control, { ...requirePreview(control, request.previewId), result });
  return result;
}
