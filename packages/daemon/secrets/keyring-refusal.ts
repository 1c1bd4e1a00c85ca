import { AppError } from '#shared/errors/app-error.ts';

/** Why the system keyring gave no answer. */
export type KeyringProblem = keyof typeof REFUSALS;

const UNAVAILABLE = 'secret_store_unavailable';

const REFUSALS = {
  locked: {
    code: 'secret_store_locked',
    message: 'Your desktop keyring is locked.',
    next: 'Unlock it in your session and retry.',
  },
  no_service: {
    code: UNAVAILABLE,
    message: 'No system keyring can be reached from this desktop login.',
    next:
      process.platform === 'win32'
        ? 'Sign in at this computer itself, not over SSH, then try again.'
        : "Check that your desktop's keyring is running, then try again.",
  },
  no_default_keyring: {
    code: UNAVAILABLE,
    message: 'This desktop login has no default keyring yet.',
    next: "Create one in your desktop's password manager, then try again.",
  },
  no_answer: {
    code: UNAVAILABLE,
    message: 'The system keyring did not answer in time.',
    next: 'If your desktop is asking to unlock it or to allow access, answer there and try again.',
  },
  too_long: {
    code: 'invalid_input',
    message: 'This is longer than the system keyring can hold.',
    next: 'Check that you pasted only the key or login itself.',
  },
} as const;

/** Whether an error's code says that the keyring can't be read now. */
export function isKeyringClosed(code: string | undefined): boolean {
  return code === REFUSALS.locked.code || code === UNAVAILABLE;
}

export function keyringRefusal(problem: KeyringProblem): AppError {
  const { code, message, next } = REFUSALS[problem];
  return new AppError(code, message, { reason: `keyring_${problem}` }, next);
}
