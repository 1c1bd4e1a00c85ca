import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { GOOGLE_CONSOLE } from '#shared/google-console.ts';
import type { Optional } from '#shared/optional.ts';
import { JobPause } from '../../jobs/job.ts';
import type { GoogleService } from './google-apis.ts';

interface Words {
  code: string;
  /** "{service}" stands for its name. */
  message: string;
  next?: string;
  /** The page of Google Cloud where it can be set right. */
  link?: string;
}

const IN_SETTINGS = 'in Settings, under Sign-ins and keys.';

/** What can really be wrong when Google refuses, whatever status it answers with. */
const PROBLEMS = {
  not_connected: {
    code: 'unauthorized',
    message: `${PRODUCT_NAME} is not connected to Google.`,
    next: `Sign in to Google ${IN_SETTINGS}`,
  },
  client_missing: {
    code: 'conflict',
    message: 'There is no Google client to sign in with.',
    next: `Save the ID and the secret of your own Google client ${IN_SETTINGS}`,
    link: GOOGLE_CONSOLE.clients,
  },
  access_expired: {
    code: 'unauthorized',
    message: 'Google access has expired.',
    next: `Sign in to Google again ${IN_SETTINGS}`,
  },
  scope_missing: {
    code: 'unauthorized',
    message: 'The Google sign-in does not include {service}.',
    next: "Sign in to Google again, and tick every box on Google's page.",
  },
  no_access: {
    code: 'forbidden',
    message: 'The Google account has no access to this property in {service}.',
    next: 'Ask whoever manages it there to add the account, or sign in with one that has access.',
  },
  nothing_in_reach: {
    code: 'not_found',
    message: 'It answers, but the Google account can read no property there.',
    next: 'Sign in with the account that sees your sites, or ask for access to their properties.',
  },
  quota: {
    code: 'rate_limited',
    message: "Google's limit for {service} is used up for now.",
    next: 'Try again later.',
  },
  api_off: {
    code: 'conflict',
    message: 'The {service} API is not switched on in the Google project.',
    next: 'Switch it on in Google Cloud, wait a few minutes, then try again.',
  },
  no_allowance: {
    code: 'conflict',
    message: 'Google allows the Google project no requests to {service}.',
    next: 'Ask Google for access in Google Cloud. Waiting does not help.',
  },
  project_closed: {
    code: 'conflict',
    message: 'Google has closed {service} to the Google project.',
    next: 'Open the project in Google Cloud to see what Google asks for.',
  },
  key_refused: {
    code: 'conflict',
    message: 'Google does not accept the API key for {service}.',
    next: `Check the key and its restrictions in Google Cloud, then save it again ${IN_SETTINGS}`,
    link: GOOGLE_CONSOLE.credentials,
  },
  key_missing: {
    code: 'conflict',
    message: '{service} needs an API key, and none is saved.',
    next: `Save a PageSpeed Insights API key ${IN_SETTINGS}`,
    link: GOOGLE_CONSOLE.credentials,
  },
  client_refused: {
    code: 'unauthorized',
    message: 'Google does not accept the OAuth client.',
    next: 'Check the client ID and the secret, and that the client type is "Desktop app".',
    link: GOOGLE_CONSOLE.clients,
  },
  account_key_refused: {
    code: 'unauthorized',
    message: "Google does not accept the service account's key.",
    next: `Make a new key for the service account in Google Cloud, and save it ${IN_SETTINGS}`,
    link: GOOGLE_CONSOLE.credentials,
  },
  wrong_clock: {
    code: 'conflict',
    message: 'The clock of this computer is wrong, and Google goes by the time.',
    next: "Set the computer's date and time, then try again.",
  },
  blocked_by_administrator: {
    code: 'forbidden',
    message: `The administrator of the Google account does not allow ${PRODUCT_NAME}.`,
    next: 'Ask the administrator to allow it, or sign in with another account.',
  },
  not_found: { code: 'not_found', message: '{service} has nothing under this name.' },
  page_failed: {
    code: 'provider_unavailable',
    message: "Google's speed test could not load the page.",
    next: 'Open the page in a browser to see whether it works.',
  },
  bad_request: { code: 'invalid_input', message: '{service} refused the request as faulty.' },
  trouble: {
    code: 'provider_unavailable',
    message: '{service} is out of order at the moment.',
    next: 'Try again in a few minutes.',
  },
} as const satisfies Record<string, Words>;

export type GoogleProblem = keyof typeof PROBLEMS;

/** What its reasons begin with, which keeps them apart from everybody else's. */
const REASON = 'google_';

interface Circumstances {
  service: GoogleService;
  /** Google's own words, for whoever looks for the cause. */
  said: string;
  link: string;
  /** When it makes sense to go on after a limit. A job that runs into one waits until then by itself. */
  pause: Pick<JobPause, 'reason' | 'resumeAfter'>;
}

export function googleError(
  problem: GoogleProblem,
  { service, said, pause, ...given }: Optional<Circumstances> = {},
): AppError {
  const words: Words = PROBLEMS[problem];
  const message = words.message.replace('{service}', service?.name ?? 'Google');
  const link = given.link ?? words.link;
  const details = { reason: `${REASON}${problem}`, ...(said && { said }), ...(link && { link }) };
  return pause
    ? new JobPause(pause.reason, pause.resumeAfter, message, details, words.next)
    : new AppError(words.code, message, details, words.next);
}

/** For an answer that isn't what was asked for, whatever it says of itself. */
export function answerOfOtherForm(service: GoogleService): AppError {
  return googleError('trouble', { service, said: 'An answer of another form.' });
}

/** What was wrong, or null for an error that isn't Google's. */
export function googleProblem(error: unknown): GoogleProblem | null {
  const reason = error instanceof AppError ? String(error.details.reason) : '';
  return reason.startsWith(REASON) ? (reason.slice(REASON.length) as GoogleProblem) : null;
}
