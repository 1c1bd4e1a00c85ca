/*
 * Sends one request to Cloudflare's API and gives back its result in the shape the caller asked
 * for. The answer is first read as an envelope; then its error code, the HTTP status and the
 * result are looked at in that order. What passes none of these steps ends as one general failure
 * that tells no more than a code.
 */
import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { answerText, type HttpClient, type HttpRequest } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const API = 'https://api.cloudflare.com/client/v4';
const NAME = 'Cloudflare';
/** A large report takes its time on a slow line. */
const TIMEOUT_MS = 120_000;
const NO_SUCH_PROJECT = 8000007;

const envelope = z.object({
  success: z.boolean(),
  errors: z.array(z.object({ code: z.number() })).default([]),
  result: z.unknown(),
});

interface PagesRequest extends Pick<HttpRequest, 'method' | 'tries'> {
  path: string;
  token: string;
  /** Sent as JSON, unless it is a form. */
  body?: object;
}

/** Asks Cloudflare about its Pages. The token goes to that one address, and no redirect is followed with it. */
export async function askPages<Result>(
  http: HttpClient,
  { path, token, body, ...request }: PagesRequest,
  result: z.ZodType<Result>,
): Promise<Result> {
  // A Response works out both the bytes and their content type. For a form, the type names the
  // boundary used in those very bytes, so both must come from the same object.
  const message = body && (body instanceof FormData ? new Response(body) : Response.json(body));
  const answer = await http.request({
    ...request,
    url: API + path,
    headers: {
      authorization: `Bearer ${token}`,
      accept: 'application/json',
      ...(message && { 'content-type': message.headers.get('content-type')! }),
    },
    ...(message && { body: await message.bytes() }),
    maxRedirects: 0,
    timeoutMs: TIMEOUT_MS,
  });
  const read = envelope.safeParse(parseJson(answerText(answer))).data;
  const code = read?.errors[0]?.code;
  // Looked at before the status, so a missing project is told as such even if the answer came with
  // 401 or 403.
  if (code === NO_SUCH_PROJECT) {
    throw new AppError(
      'not_found',
      'Cloudflare has no Pages project of this name in this account.',
      { reason: 'no_such_project' },
      'Check the account ID and the project name of the publish target.',
    );
  }
  if (answer.status === 401 || answer.status === 403) {
    throw new AppError(
      'unauthorized',
      "Cloudflare did not accept the publish target's API token.",
      { reason: 'token_refused' },
      'Save a token that may edit Cloudflare Pages in this account.',
    );
  }
  const told = read?.success ? result.safeParse(read.result) : null;
  if (told?.success) return told.data;
  // A successful answer whose result has the wrong shape ends here too, as "HTTP 200".
  const why = code === undefined ? `HTTP ${answer.status}` : `error ${code}`;
  throw new HttpFailure('network_error', NAME, `gave no usable answer (${why}).`);
}
