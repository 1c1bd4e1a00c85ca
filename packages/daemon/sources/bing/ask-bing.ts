import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { answerText, type HttpAnswer, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const API = 'https://ssl.bing.com/webmaster/api.svc/json';
const NAME = 'Bing Webmaster Tools';

const BAD_KEY = 3;
const THROTTLED = [4, 5];
/** Faults of its own, and too many questions at once. */
const PASSING = [1, 2, ...THROTTLED];

const refusalForm = z.object({ ErrorCode: z.number() });

/**
 * Asks Bing for rows; there are none where it has no data yet. The owner's key is part of the address, so no redirect is
 * followed and no failure names more than Bing.
 */
export async function askBing<Row>(
  http: HttpClient,
  apiKey: string,
  method: string,
  row: z.ZodType<Row>,
  siteUrl?: string,
): Promise<Row[]> {
  const query = new URLSearchParams({ ...(siteUrl !== undefined && { siteUrl }), apikey: apiKey });
  const answer = await http.request({
    url: `${API}/${method}?${query}`,
    maxRedirects: 0,
    tries: 3,
    isTrouble,
  });
  const refusal = refusalIn(answer);
  if (refusal === BAD_KEY) throw keyRefused();
  if (answer.status === 429 || THROTTLED.includes(refusal ?? 0)) throw throttled();
  const form = z.object({ d: z.array(row).nullable() });
  const read = form.safeParse(answer.status === 200 ? parseJson(answerText(answer)) : null);
  if (read.success) return read.data.d ?? [];
  const code = refusal === null ? `HTTP ${answer.status}` : `error ${refusal}`;
  throw new HttpFailure('network_error', NAME, `gave no usable answer (${code}).`);
}

/** A page instead of data is one of its passing faults too. */
function isTrouble(answer: HttpAnswer): boolean {
  const isPage = answerText(answer).trimStart().startsWith('<');
  return answer.status >= 500 || isPage || PASSING.includes(refusalIn(answer) ?? 0);
}

function refusalIn(answer: HttpAnswer): number | null {
  return refusalForm.safeParse(parseJson(answerText(answer))).data?.ErrorCode ?? null;
}

function keyRefused(): AppError {
  return new AppError(
    'unauthorized',
    `${NAME} did not accept the saved API key.`,
    { reason: 'bing_key_refused' },
    'Save the key from Bing Webmaster Tools again in Settings › Sign-ins and keys.',
  );
}

function throttled(): AppError {
  return new AppError(
    'rate_limited',
    `${NAME} answers no more questions for now.`,
    { reason: 'bing_limit' },
    'Try again in an hour.',
  );
}
