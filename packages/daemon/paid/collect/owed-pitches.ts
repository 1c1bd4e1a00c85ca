import { get } from '#engine/storage/query.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { isWorthSending } from '#shared/reports/pitch/pitch-facts.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { Slots } from '../../jobs/slots.ts';
import { type FreeLook, latestLook } from '../../prospects/free-look.ts';
import { makePitch, pitchedResults } from '../../prospects/make-pitch.ts';
import { pitchFacts } from '../../prospects/pitch-facts.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';

interface OwedPitch {
  site: SiteRow;
  look: FreeLook;
  /** What the page will have to tell of. */
  results: number;
}

/** Whoever comes second finds nothing left to write. */
const oneAtATime = new Slots(1);

/** Writes the pages whose paid results came after their audit had ended, or whose audit was cut short. */
export const owedPitches: DueTask = {
  name: 'owed_pitches',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => listOwed(service).length > 0,
  run: async ({ service }) => {
    await writeOwedPitches(service);
    return {};
  },
};

export function writeOwedPitches(service: ServiceContext): Promise<void> {
  return oneAtATime.take(async () => {
    for (const { site, look, results } of listOwed(service)) {
      try {
        await makePitch(service, site, look, results);
      } catch (error) {
        // The next pass tries again.
        service.log.error(`The pitch for ${site.domain} could not be written.`, error);
      }
    }
  });
}

/** How many of the results that a job bought have come, and how many may still do so. */
export function countResults({ stores }: Stored, jobId: string): { come: number; open: number } {
  return get<{ come: number; open: number }>(
    stores.dfs.db,
    `SELECT count(materialised_at) AS come,
       count(*) FILTER (
         WHERE materialised_at IS NULL AND (outcome IS NULL OR outcome IN ('fetched', 'submitted', 'ambiguous'))
       ) AS open
     FROM dfs_intent_entries JOIN dfs_dispatch_intents USING (intent_id) WHERE job_id = :jobId`,
    { jobId },
  )!;
}

function listOwed(service: ServiceContext): OwedPitch[] {
  const { workspace } = service.stores;
  return listSites(workspace, { clientGroup: 'prospect' }).flatMap((site) => {
    const look = latestLook(workspace, site.site_uid);
    // While the audit runs, it writes the page itself.
    if (!look?.jobId || service.jobs.find(look.jobId)?.terminal === false) return [];
    const told = pitchedResults(workspace, site.site_uid, look);
    const { come, open } = countResults(service, look.jobId);
    const isOwed =
      told === null ? isWorthSending(pitchFacts(workspace, site, look)) : open === 0 && come !== told;
    return isOwed ? { site, look, results: come } : [];
  });
}
