import { getSite, listSites } from '#engine/storage/workspace/sites.ts';
import { DAY_MS } from '#shared/durations.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { onceOnline } from '../collect/once-online.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { Stored } from '../service-context.ts';
import { saveFault } from '../sites/faulty-settings.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { enquirySource, hasSource } from './enquiry-source.ts';
import { syncEnquiries } from './sync-enquiries.ts';

const isTime = everyMinutes(60);

/** Fetches the new enquiries of every site that has a Worker for them. */
export const hourlySync: DueTask = {
  name: 'enquiry_sync',
  goesOnInDoubt: true,
  isDue: (lastDone, service) => isTime(lastDone) && sitesWithSource(service).length > 0,
  run: (helpers) =>
    onceOnline(helpers, async () => {
      const { service, signal, safePoint } = helpers;
      const done = { leadReceiptsSynced: 0, errors: [] as { siteUid: string; message: string }[] };
      // One Worker can serve all sites, and waiting for it again for each would hold up all other scheduled work.
      const silent = new Map<unknown, HttpFailure>();
      for (const siteUid of sitesWithSource(service)) {
        safePoint();
        try {
          const { host } = new URL(enquirySource(service.stores.workspace, siteUid)!.address);
          if (silent.has(host)) throw silent.get(host);
          done.leadReceiptsSynced += (await syncEnquiries(service, { siteUid }, signal)).synced;
        } catch (error) {
          if (signal.aborted) throw error;
          if (error instanceof HttpFailure && error.reason === 'timeout')
            silent.set(error.details.host, error);
          const problem = toPlainAppError(error);
          done.errors.push({ siteUid, message: problem.message });
          // It may have been removed while its Worker was waited for.
          const site = getSite(service.stores.workspace, siteUid);
          if (site && needsOwner(service, siteUid, problem)) {
            saveFault(service.stores.workspace, site, 'enquiries', problem);
          }
        }
      }
      return done;
    }),
};

/** A refused token stays refused. A Worker that is silent may well answer an hour later, but not after a whole day. */
function needsOwner({ stores }: Stored, siteUid: string, { code }: AppError): boolean {
  if (['unauthorized', 'invalid_input', 'ssrf_blocked'].includes(code)) return true;
  if (code !== 'provider_unavailable' && code !== 'timeout') return false;
  const { syncedAt, setUpAt } = enquirySource(stores.workspace, siteUid)!;
  return Date.now() - Date.parse(syncedAt ?? setUpAt) > DAY_MS;
}

function sitesWithSource({ stores }: Stored): string[] {
  return listSites(stores.workspace)
    .map(({ site_uid }) => site_uid)
    .filter((siteUid) => hasSource(stores.workspace, siteUid));
}
