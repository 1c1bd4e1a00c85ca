import { z } from 'zod';
import { MINUTE_MS } from '#shared/durations.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { GSC_REPORTING_TIME_ZONE } from '#shared/pacific-date.ts';
import { readForm } from '#shared/read-form.ts';
import type { JobPause } from '../../jobs/job.ts';
import type { HttpAnswer } from '../http/http-client.ts';
import type { GoogleService } from './google-apis.ts';
import { type GoogleProblem, googleError } from './google-problems.ts';

/** What a refusal says of itself, the most exact first. Any part may be missing. */
interface Refusal {
  signs: string[];
  message: string;
  quota: { name: string; value: string };
  /** The number of the Google project on whose behalf it was asked. */
  project: string | null;
}

/** Google's names for what is wrong: its details' reasons, its errors' reasons, its status, the token service's errors. */
const PROBLEM_OF = new Map<string, GoogleProblem>([
  ['ACCESS_TOKEN_SCOPE_INSUFFICIENT', 'scope_missing'],
  ['ACCESS_TOKEN_EXPIRED', 'access_expired'],
  ['SERVICE_DISABLED', 'api_off'],
  ['RATE_LIMIT_EXCEEDED', 'quota'],
  ['BILLING_DISABLED', 'project_closed'],
  ['CONSUMER_SUSPENDED', 'project_closed'],
  ['CONSUMER_INVALID', 'project_closed'],
  ['USER_PROJECT_DENIED', 'project_closed'],
  ['API_KEY_INVALID', 'key_refused'],
  ['API_KEY_SERVICE_BLOCKED', 'key_refused'],
  ['API_KEY_IP_ADDRESS_BLOCKED', 'key_refused'],
  ['API_KEY_HTTP_REFERRER_BLOCKED', 'key_refused'],

  ['insufficientPermissions', 'scope_missing'],
  ['authError', 'access_expired'],
  ['accessNotConfigured', 'api_off'],
  ['quotaExceeded', 'quota'],
  ['rateLimitExceeded', 'quota'],
  ['userRateLimitExceeded', 'quota'],
  ['dailyLimitExceeded', 'quota'],
  ['lighthouseError', 'page_failed'],
  ['forbidden', 'no_access'],
  ['badRequest', 'bad_request'],
  ['invalidParameter', 'bad_request'],

  ['UNAUTHENTICATED', 'access_expired'],
  ['PERMISSION_DENIED', 'no_access'],
  ['RESOURCE_EXHAUSTED', 'quota'],
  ['NOT_FOUND', 'not_found'],
  ['INVALID_ARGUMENT', 'bad_request'],

  ['invalid_grant', 'access_expired'],
  ['invalid_client', 'client_refused'],
  ['unauthorized_client', 'client_refused'],
  ['disabled_client', 'client_refused'],
  ['deleted_client', 'client_refused'],
  ['redirect_uri_mismatch', 'client_refused'],
  ['invalid_request', 'client_refused'],
  ['invalid_scope', 'client_refused'],
  ['org_internal', 'blocked_by_administrator'],
  ['admin_policy_enforced', 'blocked_by_administrator'],
  ['access_denied', 'blocked_by_administrator'],
]);

/** Used when an answer has no reason beside its status. */
const PROBLEM_OF_STATUS = new Map<number, GoogleProblem>([
  [400, 'bad_request'],
  [401, 'access_expired'],
  [403, 'no_access'],
  [404, 'not_found'],
  [429, 'quota'],
]);

/** What is set right on the service's own page of Google Cloud. */
const OF_THE_PROJECT: readonly GoogleProblem[] = ['api_off', 'no_allowance', 'project_closed'];

/** What is really wrong when Google refuses, in words and with the next step. Its status alone doesn't tell. */
export function sortRefusal(
  { status, body }: Pick<HttpAnswer, 'status' | 'body'>,
  service: GoogleService | undefined,
  now: Date,
): AppError {
  const refusal = readRefusal(body);
  const problem = problemOf(refusal, status);
  return googleError(problem, {
    service,
    said: refusal.message.slice(0, 500),
    link: service && OF_THE_PROJECT.includes(problem) ? pageOfProject(service, refusal) : undefined,
    pause: problem === 'quota' ? pauseOf(refusal, now) : undefined,
  });
}

/** What one of Google's names for an error means, where it is known. */
export function problemNamed(name: string): GoogleProblem | undefined {
  return PROBLEM_OF.get(name);
}

function problemOf({ signs, message, quota }: Refusal, status: number): GoogleProblem {
  const sign = signs.find((sign) => PROBLEM_OF.has(sign));
  const problem = sign && PROBLEM_OF.get(sign);
  if (problem === 'quota' && quota.value === '0') return 'no_allowance';
  if (sign === 'invalid_grant') return accountProblem(message);
  if (!problem && /quota/i.test(message)) return 'quota';
  return problem || (PROBLEM_OF_STATUS.get(status) ?? 'trouble');
}

/** A service account's access doesn't expire, but its key can be deleted. */
function accountProblem(message: string): GoogleProblem {
  if (/\biat\b|\bexp\b/.test(message)) return 'wrong_clock';
  return /JWT|account not found|valid email/i.test(message) ? 'account_key_refused' : 'access_expired';
}

/** Google seldom says when its limits end, but each kind has its time. */
function pauseOf({ signs, message, quota }: Refusal, now: Date): Pick<JobPause, 'reason' | 'resumeAfter'> {
  const text = `${signs} ${quota.name} ${message}`;
  if (/per ?day|daily|long term|quota exceeded for (sc-domain|http)/i.test(text)) {
    return { reason: 'daily_quota', resumeAfter: nextQuotaDay(now) };
  }
  const minutes = /hour/i.test(text) ? 60 : /load quota/i.test(text) ? 15 : 1;
  return { reason: 'rate', resumeAfter: new Date(now.getTime() + minutes * MINUTE_MS) };
}

/** Daily limits begin anew at midnight where Google is. */
function nextQuotaDay(now: Date): Date {
  const there = Temporal.Instant.fromEpochMilliseconds(now.getTime()).toZonedDateTimeISO(
    GSC_REPORTING_TIME_ZONE,
  );
  return new Date(there.add({ days: 1 }).startOfDay().epochMilliseconds);
}

function pageOfProject({ consolePage }: GoogleService, { project }: Refusal): string {
  return project ? `${consolePage}?project=${project}` : consolePage;
}

const text = z.string().catch('');
const refusalForm = z.object({
  error: z
    .object({
      message: text,
      status: text,
      errors: z.array(z.object({ reason: text })).catch([]),
      details: z
        .array(z.object({ reason: text, metadata: z.record(z.string(), z.string()).catch({}) }))
        .catch([]),
    })
    .or(z.string()),
  error_description: text,
});

/** The token service has a form of its own, and a fault on the way may answer with a page. */
function readRefusal(body: Buffer): Refusal {
  const { error = '', error_description = '' } = readForm(refusalForm, body.toString()) ?? {};
  if (typeof error === 'string') {
    return { signs: [error], message: error_description, quota: { name: '', value: '' }, project: null };
  }
  const { message, status, errors, details } = error;
  const about = Object.assign({}, ...details.map(({ metadata }) => metadata)) as Record<string, string>;
  return {
    signs: [...details, ...errors].map(({ reason }) => reason).concat(status),
    message,
    quota: { name: about.quota_limit ?? '', value: about.quota_limit_value ?? '' },
    project: /^projects\/(\d+)$/.exec(about.consumer ?? '')?.[1] ?? null,
  };
}
