import { createHash, sign } from 'node:crypto';
import { z } from 'zod';
import { readForm } from '#shared/read-form.ts';
import type { ServiceContext } from '../../service-context.ts';
import { googleError, googleProblem } from './google-problems.ts';
import { sortRefusal } from './sort-refusal.ts';

type Connection = Pick<ServiceContext, 'http'>;

export interface GoogleClient {
  clientId: string;
  clientSecret: string;
}

const tokenForm = z.object({
  access_token: z.string(),
  /** How many seconds the access token is good for. */
  expires_in: z.number(),
  refresh_token: z.string().optional(),
  /** What was granted, where that can differ from what was asked for. */
  scope: z.string().optional(),
  id_token: z.string().optional(),
});
export type GoogleTokens = z.infer<typeof tokenForm>;

const TOKEN_SERVICE = 'https://oauth2.googleapis.com';

/** Google's page on which a person agrees. The code it sends back is worth nothing without the verifier. */
export function consentAddress(asked: {
  clientId: string;
  redirectUri: string;
  scopes: readonly string[];
  state: string;
  verifier: string;
}): string {
  const url = new URL('https://accounts.google.com/o/oauth2/v2/auth');
  url.search = new URLSearchParams({
    client_id: asked.clientId,
    redirect_uri: asked.redirectUri,
    response_type: 'code',
    scope: asked.scopes.join(' '),
    state: asked.state,
    code_challenge: createHash('sha256').update(asked.verifier).digest('base64url'),
    code_challenge_method: 'S256',
  }).toString();
  return url.href;
}

export function tokensForCode(
  connection: Connection,
  { clientId, clientSecret }: GoogleClient,
  answer: { code: string; verifier: string; redirectUri: string },
  signal: AbortSignal,
): Promise<GoogleTokens> {
  const form = {
    grant_type: 'authorization_code',
    code: answer.code,
    code_verifier: answer.verifier,
    redirect_uri: answer.redirectUri,
    client_id: clientId,
    client_secret: clientSecret,
  };
  // A code works once, so a second try could only fail.
  return requestTokens(connection, form, { tries: 1, signal });
}

export function tokensForSignIn(
  connection: Connection,
  { clientId, clientSecret }: GoogleClient,
  refreshToken: string,
): Promise<GoogleTokens> {
  return requestTokens(connection, {
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
    client_id: clientId,
    client_secret: clientSecret,
  });
}

/** Throws when Google doesn't accept a client. It tells that before it looks at the token, which nobody has. */
export async function tryClient(connection: Connection, client: GoogleClient): Promise<void> {
  try {
    await tokensForSignIn(connection, client, 'nobodys-token');
  } catch (error) {
    if (googleProblem(error) !== 'access_expired') throw error;
  }
}

/** What is read of Google's key file. */
interface ServiceAccountKey {
  client_email: string;
  private_key_id: string;
  private_key: string;
}

export function tokensForServiceAccount(
  connection: Connection,
  account: ServiceAccountKey,
  scopes: readonly string[],
): Promise<GoogleTokens> {
  const now = Math.floor(Date.now() / 1000);
  const header = { alg: 'RS256', typ: 'JWT', kid: account.private_key_id };
  const claims = {
    iss: account.client_email,
    scope: scopes.join(' '),
    aud: `${TOKEN_SERVICE}/token`,
    iat: now,
    exp: now + 3600,
  };
  const content = [header, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.');
  const signature = sign('sha256', Buffer.from(content), account.private_key).toString('base64url');
  return requestTokens(connection, {
    grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
    assertion: `${content}.${signature}`,
  });
}

/** Answers whether Google has withdrawn the access that came with a token. */
export async function revokeToken({ http }: Connection, token: string): Promise<boolean> {
  const answer = await http
    .request({ ...formOf({ token }), url: `${TOKEN_SERVICE}/revoke`, tries: 3 })
    .catch(() => null);
  // A token that Google doesn't know any more gives no access either.
  return answer?.status === 200 || answer?.body.includes('invalid_token') === true;
}

async function requestTokens(
  { http }: Connection,
  form: Record<string, string>,
  { tries = 3, signal }: { tries?: number; signal?: AbortSignal } = {},
): Promise<GoogleTokens> {
  const answer = await http.request({ ...formOf(form), url: `${TOKEN_SERVICE}/token`, tries, signal });
  if (answer.status !== 200) throw sortRefusal(answer, undefined, new Date());
  const tokens = readForm(tokenForm, answer.body.toString());
  if (tokens === null) throw googleError('trouble', { said: 'An answer of another form.' });
  return tokens;
}

function formOf(form: Record<string, string>) {
  return {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams(form).toString(),
  } as const;
}
