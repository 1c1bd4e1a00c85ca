import { AppError } from '#shared/errors/app-error.ts';

/** A commit as somebody names it, or null. Nothing else that git understands may stand in its place. */
export function commitNamed(text: string | null | undefined): string | null {
  const commit = text?.trim().toLowerCase() || null;
  if (commit === null || /^[\da-f]{7,64}$/.test(commit)) return commit;
  throw new AppError('invalid_input', 'A commit is named by at least 7 of the digits 0 to 9 and a to f.', {
    field: 'commitSha',
  });
}

/** People often name a commit by its first digits only. */
export function isSameCommit(one: string, other: string): boolean {
  return one.startsWith(other) || other.startsWith(one);
}

/** Leads the owner out of the window, so it has to be plain. */
export function pullRequestAddress(text: string): string {
  const url = URL.parse(text.trim());
  if (url?.protocol === 'https:' && !url.username && !url.password && text.length <= 500) return url.href;
  throw new AppError(
    'invalid_input',
    'This is no address of a pull request.',
    { field: 'prUrl' },
    'Give its whole address, which begins with https://.',
  );
}
