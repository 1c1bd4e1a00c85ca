import type { NewProposal } from '#engine/storage/workspace/release-proposals.ts';
import { cutText } from '#shared/cut-text.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { pageFinder } from './page-finder.ts';
import type { GitCommit, GitHistory } from './read-history.ts';

const LONGEST_SUBJECT = 200;
const MOST_PAGES = 200;

interface Group {
  day: string;
  tag: string | null;
  commits: GitCommit[];
}

/** One release for each tag, with all since the one before, and one for each day after the last tag. */
export function proposeReleases(
  siteUid: string,
  history: GitHistory,
  dayOf: (at: Date) => string,
): NewProposal[] {
  const pageOf = pageFinder(history);
  let base = history.base;
  return groupsOf(history, dayOf).map(({ day, tag, commits }) => {
    const files = [...new Set(commits.flatMap((commit) => commit.files))];
    const pages = new Map(files.map((file) => [file, pageOf(file)]));
    const named = [...new Set(pages.values())].filter((page) => page !== null).sort();
    const [first, last] = [commits[0]!.sha, commits.at(-1)!.sha];
    const proposal: NewProposal = {
      // The last commit alone: what lies before it depends on what was logged meanwhile.
      proposalKey: `release_proposal:${siteUid}:${last.slice(0, 12)}`,
      grouping: tag === null ? 'day' : 'tag',
      tagName: tag,
      baseCommit: base,
      firstCommit: first,
      lastCommit: last,
      releaseDate: day,
      commits: commits.map(({ sha, at, subject }) => ({
        sha,
        date: isoUtcNow(at),
        subject: cutText(subject, LONGEST_SUBJECT),
      })),
      // More than that is a release of the whole site.
      pages: named.length > MOST_PAGES ? [] : named,
      changedFiles: files.length,
      unmappedFiles: files.filter((file) => pages.get(file) === null).length,
    };
    base = last;
    return proposal;
  });
}

function groupsOf({ commits, tags }: GitHistory, dayOf: (at: Date) => string): Group[] {
  const groups: Group[] = [];
  let open: GitCommit[] = [];
  for (const commit of commits) {
    open.push(commit);
    const tag = tags.get(commit.sha);
    if (tag === undefined) continue;
    groups.push({ day: dayOf(commit.at), tag, commits: open });
    open = [];
  }
  let day = '';
  for (const commit of open) {
    // A computer whose clock was wrong doesn't take a commit back to an earlier day.
    const own = dayOf(commit.at);
    if (own > day) {
      day = own;
      groups.push({ day, tag: null, commits: [] });
    }
    groups.at(-1)!.commits.push(commit);
  }
  return groups;
}
