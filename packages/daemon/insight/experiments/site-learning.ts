import { getExpectations } from '#engine/storage/workspace/release-expectations.ts';
import type { SiteLearning, SiteLearningInput } from '#shared/history/site-learning.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { siteWatches } from '../watches/site-watches.ts';
import { siteExperiment } from './site-experiment.ts';
import { datedReleases } from './site-experiments.ts';

const EXPERIMENTS_ON_PAGE = 3;

/** What a site's watches and experiments have shown, without what the owner wrote or watches. */
export function siteLearning(
  stores: TaskStores,
  { siteUid, experimentOffset = 0, now }: SiteLearningInput & { now: Date },
): SiteLearning {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const { siteUid: _site, pinnedPath: _page, items, ...watches } = siteWatches(stores, { siteUid, now });
  const expectations = getExpectations(workspace, siteUid);
  const releases = datedReleases(workspace, siteUid);
  const tracked = releases.filter(({ id }) => expectations.has(id));
  const next = experimentOffset + EXPERIMENTS_ON_PAGE;
  return {
    siteUid,
    watches: {
      ...watches,
      items: items.map(({ kind, previous, current }, index) => ({ kind, previous, current, row: index + 1 })),
    },
    experiments: tracked.slice(experimentOffset, next).map((release) => {
      const { releaseId, releaseDate, retrospective, signedVerdict, checkpoints, prefixes, scope } =
        siteExperiment(stores, site, releases, release, expectations.get(release.id));
      return {
        releaseId,
        releaseDate,
        retrospective,
        signedVerdict,
        checkpoints,
        grain: prefixes.length > 0 ? 'page' : 'property',
        filterScope: scope,
      };
    }),
    totalExperiments: tracked.length,
    nextExperimentOffset: next < tracked.length ? next : null,
  };
}
