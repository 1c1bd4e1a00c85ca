/*
 * Reads what GitHub's API shows without a login. `githubRepository` cuts "owner/name" out of an
 * address without touching the network, and `askGithub` puts such a name into its request. An
 * answer passes through the checks of its status first, and its body is returned once the caller's
 * schema has accepted it.
 */
import type { z } from 'zod';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { answerText, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const API = 'https://api.github.com';
/** The next version leaves out which commit a pull request was merged as. */
const VERSION = '2022-11-28';

/** What GitHub answers anybody about a repository, given as "owner/name". */
export async function askGithub<Answer>(
  http: HttpClient,
  repository: string,
  path: string,
  schema: z.ZodType<Answer>,
  signal?: AbortSignal,
): Promise<Answer> {
  const answer = await http.request({
    url: `${API}/repos/${repository}/${path}`,
    headers: {
      accept: 'application/vnd.github+json',
      'user-agent': PRODUCT_SLUG,
      'x-github-api-version': VERSION,
    },
    tries: 3,
    signal,
  });
  if (answer.status === 404 || answer.status === 401) throw hidden(repository);
  // A 403 means a used-up limit when the header counts 0 requests left, so this has to be settled
  // before the plain 403 below is taken for a hidden repository.
  const isLimited =
    answer.status === 429 || (answer.status === 403 && answer.headers.get('x-ratelimit-remaining') === '0');
  if (isLimited) {
    throw new AppError(
      'rate_limited',
      'GitHub answers no more questions from this computer for now.',
      { reason: 'github_limit' },
      'Try again in an hour.',
    );
  }
  if (answer.status === 403) throw hidden(repository);
  // Any other status than 200 is read as null, so the schema has to refuse null for such an answer
  // to end in the `HttpFailure`.
  const read = schema.safeParse(answer.status === 200 ? parseJson(answerText(answer)) : null);
  if (read.success) return read.data;
  throw new HttpFailure('network_error', 'GitHub', `gave no usable answer (HTTP ${answer.status}).`);
}

function hidden(repository: string): AppError {
  return new AppError(
    'not_found',
    `GitHub shows nobody what is asked of ${repository}: it is private, or not there.`,
    { reason: 'github_hidden', repository },
  );
}

/** The repository, as "owner/name", that an address on GitHub belongs to; null for any other address. */
export function githubRepository(address: string): string | null {
  const match =
    /^(?:(?:https?|ssh|git):\/\/(?:[^/@]*@)?|[^/@:]+@)(?:www\.)?github\.com[/:]([\w.-]+\/[\w.-]+?)(?:\.git)?(?:\/.*)?$/i.exec(
      address.trim(),
    );
  return match?.[1] ?? null;
}
