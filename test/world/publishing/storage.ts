import { createHash, createHmac } from 'node:crypto';
import { MINUTE_MS } from '#shared/durations.ts';
import type { Internet } from '../internet/internet.ts';

const HOST = 's3.ap-southeast-2.storage.example';
const R2_HOST = 'c0ffee.r2.cloudflarestorage.com';
const PUBLIC_HOST = 'reports.pennyfern.example';
const KEY_ID = 'AKIDEXAMPLE';
const SECRET = 'wJalrXUtnFEMI/K7MDENG+bPxRfiCYEXAMPLEKEY';

/** An S3-compatible storage with one bucket, whose objects anybody can read at its public address. */
export class StandInStorage {
  readonly settings = {
    endpointUrl: `https://${HOST}`,
    region: 'ap-southeast-2',
    bucket: 'client-reports',
    publicBaseUrl: `https://${PUBLIC_HOST}/r`,
  };
  /** The same bucket, as Cloudflare's own storage has it */
  readonly r2Settings = {
    accountId: 'c0ffee',
    bucket: this.settings.bucket,
    publicBaseUrl: this.settings.publicBaseUrl,
  };
  readonly keys = { accessKeyId: KEY_ID, secretAccessKey: SECRET };
  readonly objects = new Map<string, { content: Buffer; headers: Headers }>();
  /** The bucket's public address tells what is in it. */
  isListed = false;
  /** Takes the place of an answer, after the request was carried out. */
  answerInstead: Response | null = null;

  constructor(internet: Internet) {
    for (const host of [HOST, R2_HOST]) internet.host(host, (request) => this.#answer(request));
    internet.host(PUBLIC_HOST, ({ url }) => {
      const name = new URL(url).pathname.replace('/r/', '');
      if (name === '' && this.isListed) return new Response([...this.objects.keys()].join('\n'));
      const object = this.objects.get(name);
      return object ? new Response(new Uint8Array(object.content)) : new Response(null, { status: 404 });
    });
  }

  async #answer(request: Request): Promise<Response> {
    const content = Buffer.from(await request.arrayBuffer());
    const refused = refusalOf(request, content);
    if (refused) return refusal(403, refused);
    const [, bucket, ...path] = new URL(request.url).pathname.split('/');
    if (bucket !== this.settings.bucket) return refusal(404, 'NoSuchBucket');
    const name = path.join('/');
    if (request.method === 'PUT') this.objects.set(name, { content, headers: request.headers });
    else this.objects.delete(name);
    return this.answerInstead ?? new Response(null, { status: request.method === 'PUT' ? 200 : 204 });
  }
}

/** Works a request's signature out anew, as version 4 has it. */
function refusalOf({ method, url, headers }: Request, content: Buffer): string | null {
  const form = /^AWS4-HMAC-SHA256 Credential=(.+?)\/(.+?), SignedHeaders=(.+?), Signature=(.+)$/;
  const [, keyId, scope = '', signedHeaders = '', signature] =
    form.exec(headers.get('authorization') ?? '') ?? [];
  if (keyId !== KEY_ID) return 'InvalidAccessKeyId';
  const time = headers.get('x-amz-date') ?? '';
  const sentAt = Date.parse(time.replace(/(....)(..)(..T..)(..)(..Z)/, '$1-$2-$3:$4:$5'));
  if (!(Math.abs(sentAt - Date.now()) < 15 * MINUTE_MS)) return 'RequestTimeTooSkewed';
  const digest = headers.get('x-amz-content-sha256');
  if (digest !== sha256(content)) return 'XAmzContentSHA256Mismatch';
  const names = signedHeaders.split(';');
  if (!['host', 'x-amz-content-sha256', 'x-amz-date'].every((name) => names.includes(name)))
    return 'AccessDenied';
  const lines = names.map((name) => `${name}:${name === 'host' ? new URL(url).host : headers.get(name)}\n`);
  const asked = [method, new URL(url).pathname, '', lines.join(''), signedHeaders, digest].join('\n');
  const toSign = ['AWS4-HMAC-SHA256', time, scope, sha256(asked)].join('\n');
  const key = scope.split('/').reduce<string | Buffer>(hmac, `AWS4${SECRET}`);
  const region = new URL(url).host === R2_HOST ? 'auto' : 'ap-southeast-2';
  if (!scope.endsWith(`/${region}/s3/aws4_request`)) return 'AuthorizationHeaderMalformed';
  return hmac(key, toSign).toString('hex') === signature ? null : 'SignatureDoesNotMatch';
}

function hmac(key: string | Buffer, text: string): Buffer {
  return createHmac('sha256', key).update(text).digest();
}

function sha256(content: string | Buffer): string {
  return createHash('sha256').update(content).digest('hex');
}

function refusal(status: number, code: string): Response {
  const body = `<?xml version="1.0"?><Error><Code>${code}</Code><Message>No.</Message></Error>`;
  return new Response(body, { status, headers: { 'content-type': 'application/xml' } });
}
