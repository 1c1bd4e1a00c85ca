import type { DueWorkDone } from '../jobs/due-task.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { isConnected, offline } from '../site-checks/own-connection.ts';
import { reasonOf } from './collector.ts';

/** Collects what is due, or leaves all of it to the next look while this computer is offline. */
export async function onceOnline(
  { service, signal }: JobHelpers,
  collect: () => Promise<DueWorkDone>,
): Promise<DueWorkDone> {
  if (await isConnected(service, signal)) return collect();
  service.scheduler.hurry();
  return { errors: [{ siteUid: null, message: reasonOf(offline()) }] };
}
