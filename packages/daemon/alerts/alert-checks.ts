/*
 * Runs the regular round of alert checks over all watched sites. A round checks whether the sites
 * answer, lets every detector judge each site, and sends out notifications and webhooks. Then it
 * looks closer at the sites, and those that this returns are judged and told about a second time.
 * The judging of a site is synchronous, so the round pauses only between sites and around the
 * network work.
 */
import { setImmediate as turn } from 'node:timers/promises';
import { openAlerts } from '#engine/storage/workspace/alerts.ts';
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { DueTask } from '../jobs/due-task.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireToday } from '../sure-clock.ts';
import { checkReachability } from './check-reachability.ts';
import { showNotifications } from './deliveries/show-notifications.ts';
import { startWebhooks } from './deliveries/start-webhooks.ts';
import { detectors } from './detectors/detectors.ts';
import { lookCloser } from './look-closer.ts';
import { saveFailure, saveJudgement } from './save-judgement.ts';

/**
 * Starting only queues a job through the job runner; the round itself is done by checkForAlerts.
 */
export const alertRounds: DueTask = {
  name: 'alert_checks',
  goesOnInDoubt: true,
  isDue: everyMinutes(5),
  start: ({ jobs }) => void jobs.start('alert_checks', { payload: {}, actor: 'scheduler' }),
};

/** One round over all sites: looks whether they answer, judges what is stored of them and tells the owner. */
export async function checkForAlerts(_payload: object, helpers: JobHelpers): Promise<{ sites: number }> {
  const { service, safePoint } = helpers;
  await requireToday(service);
  const sites = listSites(service.stores.workspace).filter(isWatched);
  await checkReachability(sites, helpers);
  await judgeAndTell(sites, helpers);
  safePoint();
  // Runs after the first judgements are stored and told, so the owner need not wait for the closer
  // look to hear of them.
  const lookedAt = await lookCloser(sites, helpers);
  if (lookedAt.length > 0) await judgeAndTell(lookedAt, helpers);
  return { sites: sites.length };
}

/** A prospect's site is nobody's to look after yet. */
export function isWatched(site: SiteRow): boolean {
  return site.cadence_mode !== 'prospect_only';
}

/**
 * The given rows serve only as a list of ids, since each site is read afresh before it is judged.
 * Deliveries go out once, after the last site, not once for each.
 */
async function judgeAndTell(sites: readonly SiteRow[], { service, safePoint }: JobHelpers): Promise<void> {
  for (const { site_uid: siteUid } of sites) {
    safePoint();
    await requireToday(service);
    // It may have been changed or removed while others were waited for.
    const site = getSite(service.stores.workspace, siteUid);
    if (site) joinWrites(service.stores.workspace.db, () => judge(service, site));
    // Hands control back to the event loop after each site. The detectors run synchronously, so
    // many sites in a row would otherwise hold up all other work of the service.
    await turn();
  }
  await showNotifications(service);
  await startWebhooks(service);
}

function judge(service: ServiceContext, site: SiteRow): void {
  // Read once, before any detector runs. Each detector then gets only the open alerts that bear
  // its own name.
  const open = openAlerts(service.stores.workspace, site.site_uid);
  for (const detector of detectors) {
    const own = open.filter((alert) => alert.detector === detector.name);
    // Caught for each detector by itself: when one throws, its failure is recorded and the others
    // still judge the site.
    try {
      saveJudgement(service, site, detector, detector.judge(service, site, own), own);
    } catch (error) {
      service.log.error(`The alert detector "${detector.name}" failed on ${site.domain}.`, error);
      saveFailure(service, site, detector, plainErrorMessage(error));
    }
  }
}
