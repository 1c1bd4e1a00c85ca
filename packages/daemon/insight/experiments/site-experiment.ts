import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import {
  expectationRevision,
  type ReleaseExpectation,
} from '#engine/storage/workspace/release-expectations.ts';
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteExperiment } from '#shared/history/site-experiments.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { CHECKPOINTS, periodsAround } from '../../releases/checkpoints.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { releaseAddresses } from '../../releases/release-addresses.ts';
import { siteDays } from '../../releases/site-days.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { searchScope } from '../../sites/search-scope.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { type MeasuredRelease, releaseCheckpoints } from './release-checkpoints.ts';

type Recorded = Pick<ReleaseExpectation, 'releaseDate' | 'prefixes' | 'property' | 'sourceId' | 'scope'>;

/** What a release is measured by as things stand, which is kept with what is expected of it. */
export function measuredBy(site: SiteRow, property: SearchProperty | null, release: ReleaseRow): Recorded {
  const named = releasePages(release);
  const prefixes = releaseNamesPages(named) ? named : [];
  const scope = property?.filterScope ?? searchScope(site);
  return {
    releaseDate: release.release_date,
    prefixes,
    property: site.gsc_property?.trim() || null,
    sourceId: property?.sourceId ?? null,
    scope:
      prefixes.length === 0 ? scope : releaseAddresses(site, prefixes).length > 0 ? UNFILTERED : 'invalid',
  };
}

/** A release with what was expected of it, and what has come of it so far. */
export function siteExperiment(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  releases: readonly ReleaseRow[],
  release: ReleaseRow,
  expectation: ReleaseExpectation | undefined,
): SiteExperiment {
  const { gsc, workspace } = stores;
  const property = searchPropertyOf(gsc, site);
  const days = property && siteDays(stores, site, property);
  const measured = measuredBy(site, property, release);
  const isLive = liveReleases(workspace);
  const isChanged = expectation !== undefined && !isSameMeasure(expectation, measured);
  const blockedBy = isLive(release) ? (isChanged ? 'changed' : null) : 'awaiting_deployment';
  const others = releases.filter((other) => other.id !== release.id && isLive(other));
  const otherDays = others.map(({ release_date }) => release_date);
  const { verdict } = release;
  const { before, after } = periodsAround(release.release_date, CHECKPOINTS.at(-1)!);
  // In a property with other sites, the pages that count for a release of the whole site are all its own.
  const isApart = measured.prefixes.length === 0 && days?.isApart(before.startDate, after.endDate);
  return {
    releaseId: release.id,
    releaseDate: release.release_date,
    hypothesis: expectation?.hypothesis ?? null,
    revision: expectationRevision(expectation),
    recordedAt: expectation?.recordedAt ?? null,
    retrospective: expectation !== undefined && expectation.recordedDate > expectation.releaseDate,
    scope: isApart ? UNFILTERED : measured.scope,
    prefixes: isApart ? [site.domain] : measured.prefixes,
    signedVerdict: verdict === 'waiting_gsc_lag' ? null : verdict,
    notice: noticeOf(blockedBy, measured),
    checkpoints: releaseCheckpoints(gsc, { property, siteDays: days, release, blockedBy, otherDays }),
  };
}

/** Other days, other pages or another property would answer another question than the one that was recorded. */
export function isSameMeasure(recorded: Recorded, now: Recorded): boolean {
  const measure = ({ releaseDate, prefixes, property }: Recorded) =>
    JSON.stringify([releaseDate, prefixes.toSorted(), property]);
  return measure(recorded) === measure(now);
}

function noticeOf(blockedBy: MeasuredRelease['blockedBy'], { property, scope }: Recorded): string | null {
  if (blockedBy === 'awaiting_deployment') {
    return 'This change was merged. Confirm on its Work Order when it went live, and the days around it are compared.';
  }
  if (blockedBy === 'changed') {
    return 'The date, the pages or the property changed since this was recorded. Remove the hypothesis to record it anew.';
  }
  if (property === null) return 'Link a Search Console property to compare the days around this release.';
  return scope === 'invalid' ? "Search Console can't tell the pages of this release apart." : null;
}
