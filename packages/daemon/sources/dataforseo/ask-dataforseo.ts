import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { answerText, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const ADDRESS = 'https://api.dataforseo.com';
const PROVIDER = 'DataForSEO';
/** A live request may take two minutes there. */
const TIMEOUT_MS = 150_000;
const MAX_BYTES = 50_000_000;

const taskSchema = z.object({
  id: z.string().nullish(),
  status_code: z.number(),
  status_message: z.string().nullish(),
  /** In US dollars. */
  cost: z.number().nullish(),
  /** What was posted, sent back. */
  data: z.object({ tag: z.string().nullish() }).nullish(),
  result: z.array(z.unknown()).nullish(),
});
export type AnsweredTask = z.infer<typeof taskSchema>;

const answerSchema = z.object({
  status_code: z.number(),
  status_message: z.string().nullish(),
  tasks: z.array(taskSchema).nullish(),
});

export interface DataForSeoAnswer {
  /** The status of the request as a whole. Each task has one of its own. */
  code: number;
  message: string;
  tasks: AnsweredTask[];
  /** The time by the provider's own clock, in milliseconds. */
  answeredAt: number;
}

interface AskOptions {
  post?: readonly object[];
  signal?: AbortSignal;
  timeoutMs?: number;
}

/**
 * Asks once and never again by itself: to send a paid request twice is to buy twice. Throws an `HttpFailure` when no
 * readable answer came back, which says nothing about whether the request was carried out.
 */
export async function askDataForSeo(
  http: HttpClient,
  { login, password }: { login: string; password: string },
  path: string,
  { post, signal, timeoutMs = TIMEOUT_MS }: AskOptions = {},
): Promise<DataForSeoAnswer> {
  const credentials = Buffer.from(`${login}:${password}`).toString('base64');
  const answer = await http.request({
    url: `${ADDRESS}/v3/${path}`,
    headers: { authorization: `Basic ${credentials}`, 'content-type': 'application/json' },
    ...(post && { method: 'POST', body: JSON.stringify(post) }),
    timeoutMs,
    maxBytes: MAX_BYTES,
    maxRedirects: 0,
    signal,
  });
  const read = answerSchema.safeParse(parseJson(answerText(answer)));
  if (!read.success) throw new HttpFailure('network_error', PROVIDER, 'gave no answer that can be read.');
  const { status_code: code, status_message, tasks } = read.data;
  const answeredAt = Date.parse(answer.headers.get('date') ?? '') || Date.now();
  return { code, message: status_message ?? '', tasks: tasks ?? [], answeredAt };
}

/** The login or its password is wrong. The others refuse the account behind it. */
export const WRONG_LOGIN = 40100;
const LOGIN_REFUSED = [WRONG_LOGIN, 40104, 40201, 40207];
const NO_MONEY = [40200, 40210];
const OWN_LIMIT = 40203;
const TOO_FAST = [40202, 40209];

/** Why the account can buy or fetch nothing at the moment; null for a status that concerns one request alone. */
export function accountProblem(code: number): AppError | null {
  if (LOGIN_REFUSED.includes(code)) {
    return new AppError(
      'unauthorized',
      'DataForSEO did not accept the saved login.',
      { reason: 'dataforseo_login_refused', code },
      'Check the account at DataForSEO, and save its API login again in Settings › Paid data and spend limits.',
    );
  }
  if (NO_MONEY.includes(code)) {
    return new AppError(
      'provider_unavailable',
      'The balance at DataForSEO is too low for this.',
      { reason: 'dataforseo_balance', code },
      'Add money to the account at DataForSEO, then price the run again.',
    );
  }
  if (code === OWN_LIMIT) {
    return new AppError(
      'rate_limited',
      'The DataForSEO account has reached the daily limit that is set there.',
      { reason: 'dataforseo_daily_limit', code },
      'Try again tomorrow, or raise the limit at DataForSEO.',
    );
  }
  if (TOO_FAST.includes(code)) {
    return new AppError(
      'rate_limited',
      'DataForSEO is asked too much at once.',
      { reason: 'dataforseo_rate', code },
      'Try again in a few minutes.',
    );
  }
  return null;
}

/** What DataForSEO charged, in whole micro-dollars; null when the answer doesn't tell. */
export function chargeOf(cost: number | null | undefined): number | null {
  return cost == null || !(cost >= 0) ? null : Math.round(cost * 1_000_000);
}
