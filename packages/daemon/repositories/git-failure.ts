import { AppError } from '#shared/errors/app-error.ts';
import { fromNode } from '#shared/errors/system-error.ts';

const CHECK_FOLDER = "Check the code folder that the site's settings name.";
const TRUST_IT =
  'If you trust it, run `git config --global --add safe.directory` with the path of the repository, written with `/` also on Windows.';

interface Problem {
  /** How git tells of it. */
  said?: RegExp;
  text: string;
  next: string;
}

const PROBLEMS = {
  git_missing: {
    // An update of macOS can take the developer tools away, but for the note of where they were.
    said: /^xcrun: error: invalid active developer path/,
    text: 'Git is not installed on this computer.',
    next: 'Install it, then try again.',
  },
  git_too_slow: {
    text: "Git could not read the site's repository in time. It is very large, or its drive does not answer.",
    next: 'Try again.',
  },
  folder_refused: {
    said: /Operation not permitted|cannot change to .*: Permission denied/,
    text: "The system did not let git into the site's code folder.",
    next: CHECK_FOLDER,
  },
  folder_of_another_user: {
    said: /dubious ownership/,
    text: "The site's code folder belongs to another user of this computer, whose repositories git doesn't read.",
    next: TRUST_IT,
  },
  git_outdated: {
    said: /Expected git repo version|unknown repository extension|invalid value for 'extensions\./,
    text: "The site's repository, or the one that it is pushed to, needs a newer git.",
    next: 'Update git, then try again.',
  },
  folder_gone: {
    said: /cannot change to/,
    text: "The site's code folder is not where it was.",
    next: CHECK_FOLDER,
  },
  repository_gone: {
    said: /not a git repository: /,
    text: "The site's repository is not where it was.",
    next: CHECK_FOLDER,
  },
  no_repository: {
    said: /not a git repository/,
    text: "The site's code folder holds no git repository.",
    next: "Choose the folder that does as the site's code folder, also where the site is only a part of it.",
  },
  repository_led_away: {
    text: "The site's repository leads to files outside of the code folder that are not known to be its own, so it is not read.",
    next: "If that is right, take the code folder out of the site's settings, save, and choose it again: the folder itself, not a link to it. What lies in another site's code folder counts only where the repository there lists this one among its working trees or submodules. If this one was cloned with `--reference` or `--shared`, clone it anew without.",
  },
  repository_odd: {
    text: "Among the branches of the site's repository lies something other than files, or thousands of folders, so it is not read.",
    next: 'Run `git pack-refs --all` in the code folder, then look into `refs` in the folder `.git`.',
  },
  repository_copied: {
    text: "The service is still copying the site's repository, which takes a while for a large one.",
    next: 'Try again in some minutes.',
  },
  no_room: {
    said: /No space left on device/,
    text: "The drive has too little room for the service's copy of the site's repository.",
    next: 'Free up disk space, then try again.',
  },
  remote_silent: {
    said: /Could not resolve|connect to |timed out|Connection reset|Empty reply|returned error: 5/,
    text: "The place that the site's repository is pushed to did not answer in time.",
    next: 'Try again.',
  },
  remote_unreadable: {
    text: "The place that the site's repository is pushed to did not let the service in, or could not be read.",
    next: 'Try `git fetch` in the code folder, which says what is wrong.',
  },
  remote_of_another_user: {
    text: "The folder that the site's repository is pushed to belongs to another user, whose repositories git doesn't read.",
    next: TRUST_IT,
  },
  remote_gone: {
    text: "The folder that the site's repository is pushed to is not there.",
    next: 'Check what `git remote -v` shows in the code folder.',
  },
  repository_unreadable: {
    text: 'The site\'s repository could not be read. It may be damaged, or lack files that its "origin" did not give.',
    next: 'Run `git fsck` in the code folder, which says what is damaged or missing.',
  },
} satisfies Record<string, Problem>;

export type GitProblem = keyof typeof PROBLEMS;

/** Git gave no answer. The message is for people, whoever they are. */
export class GitFailure extends AppError {
  readonly reason: GitProblem;
  /** Git's own words, by which answers are told apart. They can quote private files, so nobody gets to read them. */
  readonly said: string;
  /** What it had printed before it failed. */
  readonly answer: string;

  constructor(reason: GitProblem, said = '', answer = '') {
    const { text, next } = PROBLEMS[reason];
    // Macs have a setting of their own for that.
    const advice = reason === 'folder_refused' ? fromNode({ code: 'EPERM' })?.next : next;
    super('conflict', text, { reason }, advice);
    this.reason = reason;
    this.said = said;
    this.answer = answer;
  }

  static saying(said: string, answer?: string): GitFailure {
    const told = Object.entries<Problem>(PROBLEMS).find(([, { said: words }]) => words?.test(said));
    return new GitFailure((told?.[0] as GitProblem) ?? 'repository_unreadable', said, answer);
  }

  /** Some questions are answered no by failing. Everything else that can go wrong has a name. */
  get isNo(): boolean {
    return this.reason === 'repository_unreadable';
  }
}
