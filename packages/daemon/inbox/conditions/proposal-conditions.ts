import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';

interface ProposalRow {
  proposal_key: string;
  site_uid: string;
  tag_name: string | null;
  deploy_ref: string;
  release_date: string;
  commit_count: number;
}

/** The releases that the sites' git history suggests, each under the key by which it is accepted. */
export function proposalConditions({ db }: WorkspaceStore, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  const proposals = all<ProposalRow>(
    db,
    `SELECT proposal_key, site_uid, tag_name, deploy_ref, release_date, commit_count FROM release_proposals
     ORDER BY release_date, proposal_key`,
  );
  return proposals.flatMap((proposal) => {
    const site = sites.get(proposal.site_uid);
    if (!site) return [];
    const { proposal_key: key, tag_name: tagName, release_date: releaseDate, commit_count: count } = proposal;
    const day = plainDate(releaseDate);
    return condition(site, {
      id: key,
      kind: 'release_proposal',
      severity: 'info',
      title: tagName === null ? `A release on ${day}?` : `Release ${tagName} on ${day}?`,
      detail: `${plural(count, 'commit')} on ${proposal.deploy_ref}.`,
      focus: inboxFocus.releaseProposal(key),
      proposal: { releaseDate, tagName, commitCount: count },
    });
  });
}

/** All of a site's proposals that the owner hasn't put aside by themselves, as the one entry that stands for them. */
export function groupedProposals(own: readonly Condition[]): Condition {
  const latest = own.at(-1)!;
  const { site_uid, site_slug, site_name, focus = null, proposal } = latest;
  const site = { site_uid: site_uid!, slug: site_slug!, name: site_name! };
  return condition(site, {
    id: `release_proposals:${site_uid}`,
    kind: 'release_proposal',
    severity: 'info',
    title: own.length === 1 ? latest.title : `${own.length} possible releases`,
    detail: own.length === 1 ? latest.detail : `The latest: ${latest.title} ${latest.detail}`,
    occurrence: ongoing(own.length, proposal!.releaseDate),
    focus,
    proposals: { count: own.length, keys: own.map(({ id }) => id) },
    ...(own.length === 1 && { proposal: proposal! }),
  });
}
