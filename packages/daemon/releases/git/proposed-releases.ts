/*
 * Hands out the proposals and scan results that are stored in the workspace, and turns one
 * proposal into a logged release. Git is not asked here, so the answers are as old as the last
 * scan. Accepting looks the proposal up by its key, fills what the owner left open from it, logs
 * the release and returns it as withVerdict gives it back.
 */
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import {
  getReleaseProposal,
  listGitScans,
  listReleaseProposals,
} from '#engine/storage/workspace/release-proposals.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ProposalsResult } from '#shared/daemon-registry/release-proposals.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { requireSite } from '../../sites/require-site.ts';
import { LONGEST_LABEL, logRelease } from '../log-release.ts';
import { withVerdict } from '../manage-release.ts';

/** What the last reading of the sites' repositories suggested, and why it suggested nothing. */
export function proposedReleases(workspace: WorkspaceStore, sites: readonly SiteRow[]): ProposalsResult {
  const wanted = new Set(sites.map(({ site_uid }) => site_uid));
  const ofThese = ({ siteUid }: { siteUid: string }) => wanted.has(siteUid);
  return {
    proposals: listReleaseProposals(workspace).filter(ofThese),
    scans: listGitScans(workspace).filter(ofThese),
  };
}

/** Logs a proposed release once, as the owner corrected it. What was emptied is as proposed. */
export function acceptProposal(
  stores: WorkspaceManager,
  { proposalKey, releaseDate, label, affectedPrefixes, ...given }: DaemonInput<'releases.acceptProposal'>,
): ReleaseRow {
  const { workspace } = stores;
  return joinWrites(workspace.db, () => {
    const proposal = getReleaseProposal(workspace, proposalKey);
    if (!proposal) {
      throw new AppError(
        'not_found',
        'This release is no longer proposed.',
        { proposalKey },
        'It may have been logged already. Look at the releases.',
      );
    }
    const site = requireSite(workspace, proposal);
    // An untagged proposal takes the subject of its newest commit, since commits are stored oldest
    // first.
    const title = proposal.tagName ?? proposal.commits.at(-1)!.subject;
    // A date or label of mere spaces falls back to the proposal, but the pages do so only when
    // none were given: an empty list is kept as the owner's own answer.
    const release = logRelease(workspace, site, {
      ...given,
      releaseDate: releaseDate?.trim() || proposal.releaseDate,
      label: label?.trim() || cutText(title, LONGEST_LABEL),
      affectedPrefixes: affectedPrefixes ?? proposal.pages,
      commitSha: proposal.lastCommit,
      detectionSource: 'git_sync',
    });
    return withVerdict(stores, site, release).release;
  });
}
