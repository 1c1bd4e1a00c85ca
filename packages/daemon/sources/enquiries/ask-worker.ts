import { z } from 'zod';
import { cutText } from '#shared/cut-text.ts';
import {
  leadChannelSchema,
  leadVerdictSchema,
  nonNegativeIntSchema,
} from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { answerText, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const TIMEOUT_MS = 15_000;
/** Addresses of advertisements can be very long. */
const LONGEST_TEXT = 2_000;

const text = z
  .string()
  .transform((value) => cutText(value.trim(), LONGEST_TEXT) || null)
  .nullish();
const instant = z.iso.datetime({ offset: true }).transform((value) => isoUtcNow(new Date(value)));

/** An enquiry as the Worker tells it. */
const receiptSchema = z.object({
  id: z.string().trim().min(1).max(200),
  received_at: instant,
  source_page: text,
  channel: leadChannelSchema.nullish(),
  utm_source: text,
  utm_campaign: text,
  locality_hint: text,
  lead_reference: text,
  client_verdict: leadVerdictSchema.nullish(),
  verdict_updated_at: instant.nullish(),
  job_value_cents: nonNegativeIntSchema.nullish(),
  currency_code: z
    .string()
    .regex(/^[A-Za-z]{3}$/)
    .toUpperCase()
    .nullish(),
  forward_outcome: z.enum(['delivered', 'failed', 'not_configured']).nullish(),
});

const answerSchema = z.object({
  receipts: z.array(receiptSchema),
  /** Where the next request goes on. Without one, it begins where this one did. */
  cursor: z.string().max(LONGEST_TEXT).nullish(),
  /** Whether there are more to fetch right away. */
  has_more: z.boolean().default(false),
});
export type WorkerAnswer = z.infer<typeof answerSchema>;

export interface WorkerRequest {
  /** The Worker's origin. */
  address: string;
  token: string;
  siteUid: string;
  cursor: string | null;
  signal: AbortSignal;
}

/** Asks the owner's own Worker for what is new since the cursor. The token goes to that address and nowhere else. */
export async function askWorker(http: HttpClient, request: WorkerRequest): Promise<WorkerAnswer> {
  const { address, token, siteUid, cursor, signal } = request;
  const url = new URL('/sync', address);
  url.searchParams.set('site_uid', siteUid);
  if (cursor !== null) url.searchParams.set('cursor', cursor);
  const answer = await http.request({
    url,
    headers: { authorization: `Bearer ${token}`, accept: 'application/json' },
    timeoutMs: TIMEOUT_MS,
    maxRedirects: 0,
    tries: 2,
    signal,
  });
  if (answer.status === 401 || answer.status === 403) {
    throw new AppError(
      'unauthorized',
      `${url.host} did not accept the saved sync token.`,
      { reason: 'sync_token_refused' },
      "Save one of the site's sync_tokens again in Settings › Enquiries.",
    );
  }
  if (answer.status !== 200) {
    throw new HttpFailure(
      'network_error',
      url.host,
      `answered with status ${answer.status} instead of enquiries.`,
    );
  }
  const read = answerSchema.safeParse(parseJson(answerText(answer)));
  if (read.success) return read.data;
  // Only the place: what stands there can be about a person.
  const place = read.error.issues[0]?.path.join('.') || 'the whole answer';
  throw new HttpFailure('network_error', url.host, `sent enquiries that can't be read (${place}).`);
}
