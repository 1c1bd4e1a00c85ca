import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

/** The collections and checks that cost nothing. */
export function freeRunHandlers(daemon: Daemon) {
  return {
    'runs.snapshot': async ({ siteUid, group }) => {
      const { job, queuedSites, sites, deduplicated } = await daemon.call('runs.snapshot', {
        ...(siteUid && { siteUid }),
        ...(group && group !== 'all' && { clientGroup: group }),
        async: true,
      });
      const subject = queuedSites === 1 ? (sites[0]?.slug ?? '1 site') : `${queuedSites} sites`;
      const message = deduplicated
        ? `Free Snapshot (US$0) for ${subject} is already ${stage(job)}.`
        : `Free Snapshot (US$0) queued for ${subject}.`;
      return { job, queuedSites, message };
    },
    'runs.gscBackfill': async ({ siteUid, months }) => {
      const { job, deduplicated } = await daemon.call('runs.gscBackfill', { siteUid, months, async: true });
      const message = deduplicated
        ? `The ${months}-month GSC backfill (US$0) is already ${stage(job)}.`
        : `${months}-month GSC backfill (US$0) queued.`;
      return { job, message };
    },
    'crawl.run': async ({ siteUid, maxPages }) => {
      const { job } = await daemon.call('crawl.run', { siteUid, maxPages });
      return { job };
    },
    'appStore.check': ({ siteUid, appStoreId }) =>
      daemon.call('appStore.check', { siteUid, ...(appStoreId && { appStoreId }) }),
  } satisfies Partial<AppHandlers>;
}

function stage({ state }: JobView): string {
  return state === 'running' ? 'running' : 'queued';
}
