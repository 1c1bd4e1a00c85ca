/*
 * Writes and deletes single objects in an S3 bucket over signed HTTP requests. Both operations go
 * through `ask`, which hashes and signs the request before the shared client sends it, and both
 * hand an unexpected status to `refusal`, which turns it into an error with advice. What `ask`
 * itself throws passes through unchanged.
 */
import { createHash } from 'node:crypto';
import { AwsV4Signer } from 'aws4fetch';
import { AppError } from '#shared/errors/app-error.ts';
import { answerText, type HttpAnswer, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

export interface S3Bucket {
  /** The storage's own address, without the bucket. */
  endpointUrl: string;
  region: string;
  bucket: string;
  accessKeyId: string;
  secretAccessKey: string;
}

/** A large report takes its time on a slow line. */
const TIMEOUT_MS = 120_000;

/** Stores an object, or replaces the one of that name. */
export async function putObject(
  http: HttpClient,
  bucket: S3Bucket,
  name: string,
  content: Uint8Array,
  headers: Record<string, string>,
): Promise<void> {
  const answer = await ask(http, bucket, { method: 'PUT', name, content, headers });
  if (answer.status !== 200) throw refusal(answer, bucket);
}

/** Deletes an object, if there is one. */
export async function deleteObject(http: HttpClient, bucket: S3Bucket, name: string): Promise<void> {
  // The empty content is only hashed for the signature; `ask` sends no body with a DELETE.
  const answer = await ask(http, bucket, { method: 'DELETE', name, content: new Uint8Array(), headers: {} });
  // 404 counts as done, so a repeated delete succeeds.
  if (answer.status !== 204 && answer.status !== 200 && answer.status !== 404) throw refusal(answer, bucket);
}

interface S3Request {
  method: 'PUT' | 'DELETE';
  name: string;
  content: Uint8Array;
  headers: Record<string, string>;
}

async function ask(http: HttpClient, bucket: S3Bucket, request: S3Request): Promise<HttpAnswer> {
  const { method, name, content, headers } = request;
  const { endpointUrl, region, accessKeyId, secretAccessKey } = bucket;
  // The hash must be of the very bytes sent as body, since the signature covers it. An endpoint
  // that ends in `/` still gives `/bucket/name`, not `//bucket/name`.
  const signer = new AwsV4Signer({
    url: `${endpointUrl.replace(/\/+$/, '')}/${bucket.bucket}/${name}`,
    method,
    headers: { ...headers, 'x-amz-content-sha256': createHash('sha256').update(content).digest('hex') },
    service: 's3',
    region,
    accessKeyId,
    secretAccessKey,
  });
  const signed = await signer.sign();
  return http.request({
    url: signed.url,
    method,
    headers: Object.fromEntries(signed.headers),
    ...(method === 'PUT' && { body: content }),
    timeoutMs: TIMEOUT_MS,
    maxRedirects: 0,
    // Done twice, either comes to the same.
    tries: 3,
  });
}

const CLOCK_WRONG = ['RequestTimeTooSkewed', 'ExpiredRequest'];

/** Names the storage and its code, but nothing that was sent. */
function refusal(answer: HttpAnswer, { endpointUrl, bucket }: S3Bucket): AppError {
  const { host } = new URL(endpointUrl);
  // An error body whose Code element holds NoSuchBucket gives that word; a 503 without one gives
  // `HTTP 503`.
  const code = /<Code>(\w+)<\/Code>/.exec(answerText(answer))?.[1] ?? `HTTP ${answer.status}`;
  // Must come before the test for 403, which S3 also answers when the clock is off; otherwise the
  // access key would be blamed.
  if (CLOCK_WRONG.includes(code)) {
    const next = 'Set the date and time of this computer, and try again.';
    return new AppError('unauthorized', `${host} refused the request as too old.`, { reason: code }, next);
  }
  if (answer.status === 401 || answer.status === 403) {
    return new AppError(
      'unauthorized',
      `${host} did not accept the publish target's access key (${code}).`,
      { reason: code },
      'Save a key that may write and delete in this bucket.',
    );
  }
  if (answer.status === 404) {
    return new AppError(
      'not_found',
      `${host} has no bucket “${bucket}”.`,
      { reason: code },
      'Check the bucket and the endpoint of the publish target.',
    );
  }
  // Given a text of its own, `network_error` advises waiting a few minutes instead of checking the
  // connection, which evidently worked.
  return new HttpFailure('network_error', host, `gave no usable answer (${code}).`);
}
