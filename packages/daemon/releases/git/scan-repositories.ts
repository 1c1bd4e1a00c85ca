import {
  listGitScans,
  listReleaseProposals,
  type NewProposal,
  type NewScan,
  saveGitScan,
} from '#engine/storage/workspace/release-proposals.ts';
import { listReleases, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { codeOf } from '../../repositories/note-code.ts';
import type { Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { isCommit } from '../log-release.ts';
import { proposeReleases } from './propose-releases.ts';
import { type GitHistory, readHistory } from './read-history.ts';

/** How far back to look where no release was ever logged. */
const DAYS_BEFORE_FIRST = 90;
const SCAN_AGAIN_MS = 6 * HOUR_MS;

/** Reads the history of each site's repository, without a change to it, and keeps the releases that it suggests. */
export async function scanRepositories({ stores }: Stored, sites: readonly SiteRow[]): Promise<void> {
  const { workspace } = stores;
  for (const site of sites) {
    const { scan, proposals, stillOpen } = await scanSite(stores, site);
    const now = getSite(workspace, site.site_uid);
    // It may have been removed meanwhile, or linked to another repository, which is due to be read then.
    if (now?.repo_path !== site.repo_path || now.app_subdir !== site.app_subdir) continue;
    saveGitScan(workspace, site.site_uid, scan, proposals, stillOpen);
  }
}

/**
 * Repositories are read again from time to time, and at once when one was linked or unlinked or the site's settings
 * have changed, since they say which repository it is and when its days begin.
 */
export const followRepositories: DueTask = {
  name: 'scan_repositories',
  goesOnInDoubt: true,
  isDue: (_lastDone, { stores }) => sitesDue(stores.workspace).length > 0,
  async run({ service: { stores }, safePoint }) {
    for (const site of sitesDue(stores.workspace)) {
      safePoint();
      await scanRepositories({ stores }, [site]);
    }
    return {};
  },
};

function sitesDue(workspace: WorkspaceStore): SiteRow[] {
  const scans = new Map(listGitScans(workspace).map((scan) => [scan.siteUid, scan]));
  const now = isoUtcNow();
  return listSites(workspace).filter(({ site_uid, repo_path, updated_at }) => {
    const scan = scans.get(site_uid);
    if (!repo_path) return scan !== undefined && scan.outcome !== 'no_repo';
    if (!scan || scan.outcome === 'no_repo') return true;
    // A change dated later than now is from before the clock was set back.
    if (scan.scannedAt <= updated_at && updated_at <= now) return true;
    return Math.abs(Date.now() - Date.parse(scan.scannedAt)) >= SCAN_AGAIN_MS;
  });
}

async function scanSite(
  stores: Stored['stores'],
  site: SiteRow,
): Promise<{ scan: NewScan; proposals: NewProposal[]; stillOpen?: string[] }> {
  const { workspace } = stores;
  const unread = { deployRef: null, headCommit: null };
  const code = await codeOf(stores, site);
  if (!code) return { scan: { outcome: 'no_repo', reason: null, ...unread }, proposals: [] };
  const today = dayOfSite(site, new Date());
  // One may be planned for later, and older records may hold any text for a date.
  const releases = listReleases(workspace, site.site_uid).filter(
    ({ release_date: day }) => isIsoDate(day) && day <= today,
  );
  const last = releases[0];
  const first = last?.release_date ?? addDays(today, -DAYS_BEFORE_FIRST);
  const skipped = skippedProposals(workspace, site, releases);
  const history = await readHistory({
    code,
    folder: site.app_subdir,
    after: last?.commit_sha && isCommit(last.commit_sha) ? last.commit_sha : null,
    // A day early, since days begin at different times.
    since: new Date(addDays(first, -1)),
    maybeEarlier: skipped.map(({ lastCommit }) => lastCommit),
  });
  if ('outcome' in history) return { scan: { ...history, ...unread }, proposals: [] };
  const { deployRef, headCommit } = history;
  const dayOf = (at: Date) => dayOfSite(site, at);
  const wanted = history.isAfterCommit ? history : laterThan(history, first, dayOf);
  return {
    scan: { outcome: 'ok', reason: null, deployRef, headCommit },
    proposals: proposeReleases(site.site_uid, wanted, dayOf),
    stillOpen: skipped.flatMap(({ proposalKey, lastCommit }) =>
      history.earlier.includes(lastCommit) ? proposalKey : [],
    ),
  };
}

/**
 * What the owner may have left open when accepting a later proposal, which stands for its own commits only. A release
 * logged in any other way stands for all before it.
 */
function skippedProposals(
  workspace: WorkspaceStore,
  site: SiteRow,
  [last, ...earlier]: readonly ReleaseRow[],
): ReleaseProposal[] {
  if (last?.detection_source !== 'git_sync') return [];
  const other = earlier.find(({ detection_source: source }) => source !== 'git_sync');
  return listReleaseProposals(workspace, site.site_uid).filter(
    ({ releaseDate }) => releaseDate > (other?.release_date ?? ''),
  );
}

/** Where the last release names no commit of the history, its day says which commits it held. */
function laterThan(history: GitHistory, day: string, dayOf: (at: Date) => string): GitHistory {
  const held = history.commits.findLastIndex(({ at }) => dayOf(at) <= day);
  if (held < 0) return history;
  return { ...history, commits: history.commits.slice(held + 1), base: history.commits[held]!.sha };
}
