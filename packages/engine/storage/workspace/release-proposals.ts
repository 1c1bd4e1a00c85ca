/*
 * Stores the releases proposed from a site's git history, together with the outcome of the scan
 * that found them. `saveGitScan` drops outdated proposals, upserts the new ones, removes those
 * already logged as releases and only then records the scan with the number left.
 * `listReleaseProposals` and `getReleaseProposal` share the `PROPOSALS` select, whose aliases give
 * the field names, and `proposalOf` parses the two JSON columns.
 */
import type { GitScan, ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { joinWrites, writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * The omitted fields are filled in on saving: the site from the argument, `deployRef` from the
 * scan, both times from the clock.
 */
export type NewProposal = Omit<ReleaseProposal, 'siteUid' | 'deployRef' | 'firstSeenAt' | 'updatedAt'>;
export type NewScan = Pick<GitScan, 'outcome' | 'reason' | 'deployRef' | 'headCommit'>;

/**
 * The row as the select returns it, with `commits` and `pages` still JSON text.
 */
type ProposalRow = Omit<ReleaseProposal, 'commits' | 'pages'> & { commits: string; pages: string };

const PROPOSALS = `
  SELECT proposal_key AS proposalKey, site_uid AS siteUid, grouping, tag_name AS tagName, deploy_ref AS deployRef,
    base_commit AS baseCommit, first_commit AS firstCommit, last_commit AS lastCommit, release_date AS releaseDate,
    commits_json AS commits, pages_json AS pages, changed_files AS changedFiles, unmapped_files AS unmappedFiles,
    first_seen_at AS firstSeenAt, updated_at AS updatedAt
  FROM release_proposals`;

/** Keeps what reading a site's git history came to, in place of what it came to before but for what is still open. */
export function saveGitScan(
  { db }: WorkspaceStore,
  siteUid: string,
  scan: NewScan,
  proposals: readonly NewProposal[],
  stillOpen: readonly string[] = [],
): void {
  // Taken once, so a new proposal's two times and the scan's `scanned_at` are equal.
  const now = isoUtcNow();
  joinWrites(db, () => {
    // Proposals whose key is in neither list go. With a, b and c stored, b proposed again and c
    // still open, a is deleted, b updated below and c left untouched. If both lists are empty,
    // `NOT IN` holds for every row and the site loses all its proposals.
    run(
      db,
      `DELETE FROM release_proposals
       WHERE site_uid = :siteUid AND proposal_key NOT IN (SELECT value FROM json_each(:keys))`,
      { siteUid, keys: JSON.stringify([...proposals.map(({ proposalKey }) => proposalKey), ...stillOpen]) },
    );
    for (const { commits, pages, ...proposal } of proposals) {
      // On a conflict `first_seen_at` is not updated, so a proposal found again keeps the time it
      // was first seen while `updated_at` moves on. `commit_count` is derived from the list here,
      // which keeps it in step with `commits_json`.
      run(
        db,
        `INSERT INTO release_proposals (proposal_key, site_uid, grouping, tag_name, deploy_ref, base_commit,
           first_commit, last_commit, release_date, commit_count, commits_json, pages_json, changed_files,
           unmapped_files, first_seen_at, updated_at)
         VALUES (:proposalKey, :siteUid, :grouping, :tagName, :deployRef, :baseCommit, :firstCommit, :lastCommit,
           :releaseDate, :count, :commits, :pages, :changedFiles, :unmappedFiles, :now, :now)
         ON CONFLICT DO UPDATE SET grouping = excluded.grouping, tag_name = excluded.tag_name,
           deploy_ref = excluded.deploy_ref, base_commit = excluded.base_commit,
           first_commit = excluded.first_commit, release_date = excluded.release_date,
           commit_count = excluded.commit_count, commits_json = excluded.commits_json,
           pages_json = excluded.pages_json, changed_files = excluded.changed_files,
           unmapped_files = excluded.unmapped_files, updated_at = excluded.updated_at`,
        {
          ...proposal,
          siteUid,
          deployRef: scan.deployRef,
          count: commits.length,
          commits: JSON.stringify(commits),
          pages: JSON.stringify(pages),
          now,
        },
      );
    }
    // Must follow the inserts, which can bring back a proposal whose release is already logged,
    // and precede the count below, which would otherwise include it.
    deleteLoggedProposals({ db }, siteUid);
    // The count is taken from the table, not from the argument, so it includes proposals kept as
    // still open. Three proposed, one still open and one of these logged gives 3. A site has one
    // scan row, overwritten by each scan.
    run(
      db,
      `INSERT INTO release_git_scans (site_uid, scanned_at, outcome, reason, deploy_ref, head_commit, proposal_count)
       VALUES (:siteUid, :now, :outcome, :reason, :deployRef, :headCommit,
         (SELECT count(*) FROM release_proposals WHERE site_uid = :siteUid))
       ON CONFLICT DO UPDATE SET scanned_at = excluded.scanned_at, outcome = excluded.outcome,
         reason = excluded.reason, deploy_ref = excluded.deploy_ref, head_commit = excluded.head_commit,
         proposal_count = excluded.proposal_count`,
      { siteUid, now, ...scan },
    );
  });
}

/** The proposed releases of one site or of all, newest first. */
export function listReleaseProposals({ db }: WorkspaceStore, siteUid?: string): ReleaseProposal[] {
  // A null `:siteUid` makes the first condition true for every row, which lists all sites. The key
  // settles the order of proposals from the same day.
  const rows = all<ProposalRow>(
    db,
    `${PROPOSALS} WHERE :siteUid IS NULL OR site_uid = :siteUid ORDER BY release_date DESC, proposal_key`,
    { siteUid: siteUid ?? null },
  );
  return rows.map(proposalOf);
}

export function getReleaseProposal({ db }: WorkspaceStore, proposalKey: string): ReleaseProposal | null {
  const row = get<ProposalRow>(db, `${PROPOSALS} WHERE proposal_key = :proposalKey`, { proposalKey });
  return row && proposalOf(row);
}

/** Whether a release is proposed whose last commit is this one, named whole or by its first digits. */
export function isReleaseProposed({ db }: WorkspaceStore, siteUid: string, commitSha: string): boolean {
  // `instr` gives the position of the match, so 1 means that the commit begins with the text: for
  // 'a1b2c3', 'a1b' gives 1 and matches, 'b2c' gives 2 and does not. Unlike `LIKE`, it knows no
  // wildcards.
  const sql =
    'SELECT 1 FROM release_proposals WHERE site_uid = :siteUid AND instr(last_commit, :commitSha) = 1';
  return get(db, sql, { siteUid, commitSha }) !== null;
}

/**
 * Deletes what a site has a release of by now: one that names the last commit, or its first digits. It may have been
 * logged while the history was read.
 */
export function deleteLoggedProposals({ db }: Pick<WorkspaceStore, 'db'>, siteUid: string): void {
  // The test for '' is needed because `instr` finds an empty text at position 1, so a release
  // without a commit would otherwise delete every proposal of its site. The match runs one way:
  // the release's commit may be shorter than `last_commit`, not longer.
  writeTx(db, () =>
    run(
      db,
      `DELETE FROM release_proposals WHERE site_uid = :siteUid AND EXISTS (
         SELECT 1 FROM site_releases AS release
         WHERE release.site_uid = :siteUid AND commit_sha <> '' AND instr(last_commit, commit_sha) = 1
       )`,
      { siteUid },
    ),
  );
}

export function listGitScans({ db }: WorkspaceStore): GitScan[] {
  return all(
    db,
    `SELECT site_uid AS siteUid, scanned_at AS scannedAt, outcome, reason, deploy_ref AS deployRef,
       head_commit AS headCommit, proposal_count AS proposalCount
     FROM release_git_scans`,
  );
}

function proposalOf({ commits, pages, ...row }: ProposalRow): ReleaseProposal {
  // Undoes the `JSON.stringify` in `saveGitScan`. Text that is not valid JSON makes this throw,
  // and with it the whole listing.
  return { ...row, commits: JSON.parse(commits), pages: JSON.parse(pages) };
}
