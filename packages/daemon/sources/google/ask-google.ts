import type { z } from 'zod';
import { DAY_MS } from '#shared/durations.ts';
import { readForm } from '#shared/read-form.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../../service-context.ts';
import type { HttpAnswer } from '../http/http-client.ts';
import { GOOGLE_APIS, type GoogleApi, type GoogleService } from './google-apis.ts';
import { answerOfOtherForm, googleError, googleProblem } from './google-problems.ts';
import { sortRefusal } from './sort-refusal.ts';

export interface GoogleRequest<Form extends z.ZodType> {
  /** Below the service's address, such as "/webmasters/v3/sites". */
  path: string;
  /** What is undefined is left out, and a list repeats its name. */
  query?: Readonly<Record<string, string | number | readonly string[] | undefined>>;
  /** Sent as JSON with a POST. Without one it is a GET. */
  body?: object;
  /** What is needed of the answer. Google leaves out whatever is empty, 0 or false. */
  form: Form;
  timeoutMs?: number;
  /** 3 when left out. Analytics counts even its own faults against us, so there fewer are better. */
  tries?: number;
  signal?: AbortSignal | undefined;
}

/** Search Console answers with up to 25,000 rows at once. */
const MAX_BYTES = 50_000_000;
/** Where the clock is wrong by more, days that are yet to come would count as days without visitors. */
const CLOCK_MAY_BE_OFF_MS = DAY_MS;

/**
 * Reads something from one of Google's services, in the name of the connected account. Whatever Google refuses is
 * thrown with its real reason. Where a limit is used up, that makes a job wait until it can go on.
 */
export async function askGoogle<Form extends z.ZodType>(
  service: ServiceContext,
  api: GoogleApi,
  request: GoogleRequest<Form>,
): Promise<z.output<Form>> {
  const answer = await askGoogleUnread(service, api, request);
  const read = readForm(request.form, answer.toString());
  if (read === null) throw answerOfOtherForm(GOOGLE_APIS[api]);
  return read;
}

/** The same for an answer that is too long to be read while the service waits. */
export async function askGoogleUnread(
  service: ServiceContext,
  api: GoogleApi,
  request: Omit<GoogleRequest<z.ZodType>, 'form'>,
): Promise<Buffer> {
  const google = GOOGLE_APIS[api];
  const send = (access: Record<string, string>) => sendRequest(service, google, request, access);
  const answer =
    google.access === 'account' ? await withToken(service, send) : await withKey(service, google, send);
  const now = new Date();
  if (answer.status !== 200) throw sortRefusal(answer, google, now);
  const timeThere = Date.parse(answer.headers.get('date') ?? '');
  if (Math.abs(timeThere - now.getTime()) > CLOCK_MAY_BE_OFF_MS) throw googleError('wrong_clock');
  return answer.body;
}

type Send = (access: Record<string, string>) => Promise<HttpAnswer>;

async function withToken({ googleAccess }: ServiceContext, send: Send): Promise<HttpAnswer> {
  const token = await googleAccess.token();
  const answer = await send({ authorization: `Bearer ${token}` });
  if (answer.status !== 401) return answer;
  // Google may end a token before its time.
  return send({ authorization: `Bearer ${await googleAccess.tokenAfter(token)}` });
}

async function withKey({ secrets }: ServiceContext, google: GoogleService, send: Send): Promise<HttpAnswer> {
  const key = await secrets.read(SECRETS.pagespeed);
  if (key === null) throw googleError('key_missing', { service: google });
  // Sent as a header, since addresses end up in logs.
  return send({ 'x-goog-api-key': key });
}

function sendRequest(
  { http }: ServiceContext,
  google: GoogleService,
  { path, query = {}, body, timeoutMs, tries = 3, signal }: Omit<GoogleRequest<z.ZodType>, 'form'>,
  access: Record<string, string>,
): Promise<HttpAnswer> {
  const url = new URL(path, google.origin);
  for (const [name, value] of Object.entries(query)) {
    for (const each of [value ?? []].flat()) url.searchParams.append(name, String(each));
  }
  return http.request({
    url,
    headers: { ...access, ...(body && { 'content-type': 'application/json' }) },
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
    ...(timeoutMs !== undefined && { timeoutMs }),
    maxBytes: MAX_BYTES,
    maxRedirects: 0,
    tries,
    // A page that Google couldn't load is reported as a fault of the server too.
    isTrouble: (answer) =>
      answer.status >= 500 && googleProblem(sortRefusal(answer, google, new Date())) === 'trouble',
    signal,
  });
}
