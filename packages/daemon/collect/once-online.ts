import type { DueWorkDone } from '../jobs/due-task.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { missingFor } from '../missing/missing.ts';
import { isConnected, isOffline, offline } from '../site-checks/own-connection.ts';

/** Collects what is due, or leaves all of it to the next look while this computer is offline. */
export async function onceOnline(
  { service, signal }: JobHelpers,
  collect: () => Promise<DueWorkDone>,
): Promise<DueWorkDone> {
  try {
    if (await isConnected(service, signal)) return await collect();
  } catch (error) {
    if (!isOffline(error)) throw error;
  }
  service.scheduler.hurry();
  return { errors: [{ siteUid: null, message: missingFor(offline()).text }] };
}
