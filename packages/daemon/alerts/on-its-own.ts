import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { JobHelpers } from '../jobs/job.ts';

/** Looks at one site of many. Whatever is so odd about it that this fails must not end the watch over the others. */
export async function onItsOwn<Result>(
  { domain }: SiteRow,
  { service, signal }: Pick<JobHelpers, 'service' | 'signal'>,
  look: () => Promise<Result>,
): Promise<Result | null> {
  try {
    return await look();
  } catch (error) {
    signal.throwIfAborted();
    service.log.error(`${domain} could not be checked.`, error);
    return null;
  }
}
