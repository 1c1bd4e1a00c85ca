import { getExpectations } from '#engine/storage/workspace/release-expectations.ts';
import { listReleases, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { SiteExperiments, SiteExperimentsInput } from '#shared/history/site-experiments.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { siteExperiment } from './site-experiment.ts';

/** A site's releases, and the one asked for with what was expected and what came of it. */
export function siteExperiments(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  { siteUid, releaseId }: SiteExperimentsInput,
): SiteExperiments {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const expectations = getExpectations(workspace, siteUid);
  const releases = datedReleases(workspace, siteUid);
  const selected =
    releaseId === undefined
      ? (releases.find(({ id }) => expectations.has(id)) ?? releases[0])
      : requireDated(releases, releaseId);
  return {
    siteUid,
    releases: releases.map(({ id, release_date: date, label }) => ({
      id,
      date,
      label,
      tracked: expectations.has(id),
    })),
    selected: selected
      ? siteExperiment(stores, site, releases, selected, expectations.get(selected.id))
      : null,
  };
}

/** Newest first. Older records may hold any text for a date, and nothing can be compared around that. */
export function datedReleases(workspace: WorkspaceStore, siteUid: string): ReleaseRow[] {
  return listReleases(workspace, siteUid).filter(({ release_date }) => isIsoDate(release_date));
}

export function requireDated(releases: readonly ReleaseRow[], releaseId: number): ReleaseRow {
  const release = releases.find(({ id }) => id === releaseId);
  if (!release) throw new AppError('not_found', 'There is no such release on this site.', { releaseId });
  return release;
}
