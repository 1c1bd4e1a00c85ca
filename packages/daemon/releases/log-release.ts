import { deleteLoggedProposals, isReleaseProposed } from '#engine/storage/workspace/release-proposals.ts';
import { createRelease, type NewRelease, type ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { asItReads, inOneLine } from '#shared/unseen-characters.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireOwnPage } from '../sites/require-page.ts';

/** Two weeks of figures, and the days that Google needs to finish them. */
export const READ_BACK_AFTER_DAYS = 17;

const MOST_PAGES = 200;
export const LONGEST_LABEL = 160;
const LONGEST = { label: LONGEST_LABEL, page: 1_000, notes: 2_000, issue: 200 } as const;

/** What somebody entered of a release, which may be little. */
export type WrittenRelease = Partial<Omit<NewRelease, 'siteUid'>>;

/** Without a date it went live today. One that names pages freezes them, unless it says otherwise. */
export function logRelease(
  workspace: WorkspaceStore,
  site: SiteRow,
  written: WrittenRelease,
  daysAhead: 0 | 1 = 1,
): ReleaseRow {
  const today = dayOfSite(site, new Date());
  const { releaseDate = today } = written;
  checkDay(releaseDate, 'releaseDate');
  // A release can't be taken back, and one of a mistyped year would freeze its pages until then.
  if (releaseDate > addDays(today, daysAhead)) {
    const orBefore = daysAhead === 1 ? ', or the day before' : '';
    throw refused(
      'releaseDate',
      `${releaseDate} is still to come: at this site it is ${today}. Log a release once it is live${orBefore}.`,
    );
  }
  const pages = [...new Set((written.affectedPrefixes ?? []).flatMap((page) => pathOf(site, page) ?? []))];
  if (pages.length > MOST_PAGES) {
    throw refused('affectedPrefixes', `A release can name at most ${MOST_PAGES} pages.`);
  }
  const { postCrawlReadDate = addDays(releaseDate, READ_BACK_AFTER_DAYS) } = written;
  if (postCrawlReadDate !== null) checkDay(postCrawlReadDate, 'postCrawlReadDate');
  const label = textOf('label', written.label);
  if (label === '') throw refused('label', 'A release needs a title.');
  const commitSha = commitOf(written.commitSha);
  // Agents accept a proposed release by logging its last commit.
  const isAccepted = commitSha !== null && isReleaseProposed(workspace, site.site_uid, commitSha);
  const release: NewRelease = {
    siteUid: site.site_uid,
    releaseDate,
    label,
    commitSha,
    detectionSource: written.detectionSource ?? (isAccepted ? 'git_sync' : undefined),
    issues: (written.issues ?? []).slice(0, MOST_PAGES).map((issue) => textOf('issue', String(issue))),
    affectedPrefixes: pages,
    postCrawlReadDate,
    freezeActive: written.freezeActive ?? releaseNamesPages(pages),
    notes: textOf('notes', written.notes) || null,
  };
  return joinWrites(workspace.db, () => {
    const logged = createRelease(workspace, release);
    deleteLoggedProposals(workspace, site.site_uid);
    return logged;
  });
}

export function checkDay(day: string, field: string): void {
  if (!isIsoDate(day)) throw refused(field, 'The date is a day such as 2026-12-08.');
}

function textOf(field: keyof typeof LONGEST, text: string | null | undefined): string {
  const written = field === 'notes' ? asItReads(text ?? '').trim() : inOneLine(text ?? '');
  if (written.length <= LONGEST[field]) return written;
  throw refused(field, `This is longer than ${LONGEST[field]} characters.`);
}

export function isCommit(text: string): boolean {
  return /^[\da-f]{4,64}$/.test(text);
}

function commitOf(commit: string | null | undefined): string | null {
  const trimmed = commit?.trim().toLowerCase() ?? '';
  if (trimmed === '') return null;
  if (isCommit(trimmed)) return trimmed;
  throw refused('commitSha', 'A commit is named by the digits 0 to 9 and the letters a to f.');
}

function pathOf(site: SiteRow, typed: string): string | null {
  const text = textOf('page', typed);
  return text === '' ? null : parsePageUrl(requireOwnPage(site, text, 'affectedPrefixes'))!.path;
}

function refused(field: string, message: string): AppError {
  return new AppError('invalid_input', message, { field });
}
