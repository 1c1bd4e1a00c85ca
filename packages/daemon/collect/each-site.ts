import type { JobHelpers } from '../jobs/job.ts';
import { Slots } from '../jobs/slots.ts';

const SITES_AT_ONCE = 4;

/**
 * Does work on several sites, some at a time. A site that another job is at work on, maybe for long, holds up none of
 * the others: it comes last, or is left out where the next pass makes up for it.
 */
export async function eachSite<Result>(
  siteUids: readonly string[],
  busy: 'last' | 'left_out',
  { service, safePoint, onSite }: JobHelpers,
  work: (siteUid: string) => Promise<Result>,
): Promise<Result[]> {
  const slots = new Slots(SITES_AT_ONCE);
  const results = new Map<string, Result>();
  const waitedFor: string[] = [];
  const workOn = async (siteUid: string) => {
    safePoint();
    results.set(siteUid, await onSite(siteUid, () => work(siteUid)));
  };
  await allOver(
    siteUids.map((siteUid) =>
      slots.take(async () => {
        if (service.jobs.isBusyWith(siteUid)) waitedFor.push(siteUid);
        else await workOn(siteUid);
      }),
    ),
  );
  if (busy === 'last') await allOver(waitedFor.map(workOn));
  return siteUids.filter((siteUid) => results.has(siteUid)).map((siteUid) => results.get(siteUid)!);
}

/** Throws what went wrong, but only when none is still writing. */
async function allOver(work: Promise<void>[]): Promise<void> {
  const ended = await Promise.allSettled(work);
  const failed = ended.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}
