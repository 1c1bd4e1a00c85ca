/*
 * Lists prospects, prices or queues their audits, and promotes a prospect to a site. An audit
 * follows the same path as the other paid checks: a result is measured against the spend caps, and
 * an answer without one must bring a job. Site records pass through the converter that the site
 * handlers export.
 */
import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { ProspectAuditResult as PricedAudit } from '#bridge/calls/prospect-calls.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { ProspectAuditResult } from '#shared/daemon-registry/outputs/prospects.ts';
import { refuseDirectPaidRun } from '#shared/refuse-direct-paid-run.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';
import { exceededCap, requireStartedJob } from './paid-runs.ts';
import { toSiteRecord } from './sites.ts';

/**
 * The input may leave the mode out, but a queued audit has to name one, so null and undefined are
 * taken off the type.
 */
type Mode = NonNullable<BridgeInput<'prospect.audit'>['mode']>;

export function prospectHandlers(daemon: Daemon) {
  return {
    'prospect.list': async () => {
      const { prospects } = await daemon.call('prospect.list', {});
      // Pitch fields that are absent become null, so the window finds the same fields on each
      // prospect.
      return {
        prospects: prospects.map((prospect) => ({
          ...prospect,
          site: toSiteRecord(prospect.site),
          latestPitchExportId: prospect.latestPitchExportId ?? null,
          latestPitchPdfPath: prospect.latestPitchPdfPath ?? null,
          latestPitchAt: prospect.latestPitchAt ?? null,
        })),
      };
    },
    'prospect.audit': async ({ businessName, freeOnly, ...audit }) => {
      // A free look too: whatever starts has been shown and confirmed.
      if (!audit.dryRun) refuseDirectPaidRun('A prospect audit');
      // An empty business name and a false freeOnly are left out of the call instead of being sent
      // as they are.
      const { job, result } = await daemon.call('prospect.audit', {
        ...audit,
        ...(businessName && { businessName }),
        ...(freeOnly && { freeOnly }),
      });
      return result
        ? pricedAudit(job, result)
        : queuedAudit(audit.mode, requireStartedJob(job, 'The prospect audit'));
    },
    'prospect.promote': async (input) => {
      // The group and the cadence stand after the input, so they win over fields of the same name
      // in it.
      const { site } = await daemon.call('prospect.promote', {
        ...input,
        clientGroup: 'local_client',
        cadenceMode: 'sprint_and_hold',
      });
      return toSiteRecord(site);
    },
  } satisfies Partial<AppHandlers>;
}

function pricedAudit(job: JobView | null, result: ProspectAuditResult): PricedAudit {
  // The site's uid and slug are taken out so that they can be put back just when they are filled.
  // The headroom is taken out because its amounts are set directly in the answer.
  const { siteUid, slug, headroom, preview = null, ...figures } = result;
  return {
    ...figures,
    ...(siteUid && { siteUid }),
    ...(slug && { slug }),
    job,
    dailyRemainingMicros: headroom.dailyRemainingMicros,
    runCapMicros: headroom.runCapMicros,
    allowed: exceededCap(result.estimatedMicros, headroom) === null,
    preview,
  };
}

/** It has neither a price nor an outcome yet. */
function queuedAudit(mode: Mode, job: JobView): PricedAudit {
  // With no result to read, the mode is repeated from the request and the site is taken from the
  // job.
  return {
    dryRun: false,
    mode,
    job,
    ...given({ siteUid: job.siteUid ?? undefined, slug: job.siteSlug ?? undefined }),
    estimatedMicros: null,
    actualMicros: null,
    dailyRemainingMicros: null,
    runCapMicros: null,
    allowed: null,
    preview: null,
  };
}
