import { saveExpectation } from '#engine/storage/workspace/release-expectations.ts';
import type { SiteExperimentSaveInput, SiteExperiments } from '#shared/history/site-experiments.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import { searchPropertyOf } from '../../sites/search-property.ts';
import { measuredBy } from './site-experiment.ts';
import { datedReleases, requireDated } from './site-experiments.ts';

/** Saves what the owner expects of a release, or deletes it. */
export function saveExperiment(
  { stores: { gsc, workspace }, storeWork }: ServiceContext,
  { siteUid, releaseId, hypothesis, revision }: SiteExperimentSaveInput,
): Promise<SiteExperiments> {
  const site = requireSite(workspace, { siteUid });
  const release = requireDated(datedReleases(workspace, siteUid), releaseId);
  const now = new Date();
  const expectation =
    hypothesis === null
      ? null
      : {
          releaseId,
          hypothesis,
          recordedAt: isoUtcNow(now),
          recordedDate: dayOfSite(site, now),
          ...measuredBy(site, searchPropertyOf(gsc, site), release),
        };
  saveExpectation(workspace, siteUid, releaseId, { expectation, revision });
  return storeWork.read('siteExperiments', { siteUid, releaseId });
}
