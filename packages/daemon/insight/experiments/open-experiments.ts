import { getExpectations } from '#engine/storage/workspace/release-expectations.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import { unlessDamaged } from '../unless-damaged.ts';
import { isSameMeasure, measuredBy } from './site-experiment.ts';

export interface OpenExperiments {
  total: number;
  /** Those among them whose days can be compared, as far as they are there. */
  comparable: ReleaseRow[];
}

/** The releases without a verdict that the owner expects something of. Null when that can't be read. */
export function openExperiments(
  workspace: WorkspaceStore,
  site: SiteRow,
  property: SearchProperty | null,
  unjudged: readonly ReleaseRow[],
): OpenExperiments | null {
  const expectations = unlessDamaged(() => getExpectations(workspace, site.site_uid));
  if (expectations === null) return null;
  const tracked = unjudged.filter(({ id, site_uid }) => site_uid === site.site_uid && expectations.has(id));
  const comparable = tracked.filter(
    (release) =>
      property !== null && isSameMeasure(expectations.get(release.id)!, measuredBy(site, property, release)),
  );
  return { total: tracked.length, comparable };
}
