import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { z } from 'zod';
import { nodeHttp } from '#engine/socket/node-http.ts';
import type { GoogleSignInStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import { readForm } from '#shared/read-form.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { googleError, googleProblem } from '../sources/google/google-problems.ts';
import {
  consentAddress,
  type GoogleClient,
  type GoogleTokens,
  tokensForCode,
} from '../sources/google/google-tokens.ts';
import { problemNamed } from '../sources/google/sort-refusal.ts';
import { revokeUnused } from './revoke-unused.ts';
import { markConnected, type SavedSignIn } from './saved-sign-in.ts';
import { sendPage } from './sign-in-page.ts';

export interface SignInOptions {
  includeBusinessProfile?: boolean | undefined;
  timeoutMs?: number | undefined;
  loopbackPort?: number | undefined;
}

/** What every sign-in asks to read: the services that the figures come from. */
const SOURCES = [GOOGLE_SCOPES.searchConsole, GOOGLE_SCOPES.analytics];
/** Long enough to look for a password and a telephone. */
const TIMEOUT_MS = 10 * MINUTE_MS;

export const IDLE: GoogleSignInStatus = {
  state: 'idle',
  sessionId: null,
  authUrl: null,
  redirectUri: null,
  requestedScopes: [],
  grantedScopes: [],
  missingScopes: [],
  email: null,
  startedAt: null,
  expiresAt: null,
  finishedAt: null,
  reason: null,
  message: null,
};

/**
 * One sign-in to Google. The browser shows Google's page, which sends it back to a port that is open on this
 * computer for as long as the attempt lasts.
 */
export class SignInAttempt {
  readonly #service: ServiceContext;
  readonly #client: GoogleClient;
  readonly #state = randomBytes(32).toString('base64url');
  readonly #verifier = randomBytes(32).toString('base64url');
  readonly #server = nodeHttp().createServer((request, response) => void this.#receive(request, response));
  readonly #ending = new AbortController();
  #takeBackExpiry = () => {};
  #saving: Promise<void> | null = null;
  #status: GoogleSignInStatus;

  constructor(service: ServiceContext, client: GoogleClient, { includeBusinessProfile }: SignInOptions) {
    this.#service = service;
    this.#client = client;
    const { searchConsole, analytics, businessProfile } = GOOGLE_SCOPES;
    this.#status = {
      ...IDLE,
      state: 'pending',
      sessionId: uuidv7(),
      requestedScopes: [
        'openid',
        'email',
        searchConsole,
        analytics,
        ...(includeBusinessProfile ? [businessProfile] : []),
      ],
      startedAt: isoUtcNow(),
    };
  }

  get status(): GoogleSignInStatus {
    return this.#status;
  }

  /** Opens the port, after which the status has the address that the browser is to show. */
  async open({ timeoutMs = TIMEOUT_MS, loopbackPort = 0 }: SignInOptions): Promise<void> {
    const { clock } = this.#service;
    if (this.#isOver) return;
    try {
      this.#server.listen(loopbackPort, '127.0.0.1');
      await once(this.#server, 'listening');
    } catch {
      return this.#fail({ reason: 'port_in_use', message: null });
    }
    if (this.#isOver) return void this.#server.close();
    const redirectUri = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    this.#status = {
      ...this.#status,
      redirectUri,
      authUrl: consentAddress({
        clientId: this.#client.clientId,
        redirectUri,
        scopes: this.#status.requestedScopes,
        state: this.#state,
        verifier: this.#verifier,
      }),
      expiresAt: isoUtcNow(new Date(Date.now() + timeoutMs)),
    };
    this.#takeBackExpiry = clock.after(timeoutMs, () => this.#fail({ reason: 'expired', message: null }));
  }

  /** Ends the attempt, unless its sign-in is being saved. That is then finished first. */
  async cancel(): Promise<void> {
    if (this.#saving) await this.#saving;
    else this.#end({ state: 'cancelled' });
  }

  /** The browser comes back. */
  async #receive({ url }: IncomingMessage, response: ServerResponse): Promise<void> {
    const answer = URL.parse(url ?? '', 'http://127.0.0.1')?.searchParams;
    // Browsers ask for an icon as well.
    if (!answer?.has('state') || !this.#server.listening) {
      return void response.writeHead(404, { connection: 'close' }).end();
    }
    this.#server.close();
    this.#takeBackExpiry();
    if (answer.get('state') === this.#state) await this.#finish(answer);
    else this.#fail({ reason: 'state_mismatch', message: null });
    sendPage(response, this.#status);
  }

  async #finish(answer: URLSearchParams): Promise<void> {
    const refusal = answer.get('error');
    if (refusal !== null) return this.#fail(toFailure(refusal));
    let tokens: GoogleTokens;
    try {
      tokens = await tokensForCode(
        this.#service,
        this.#client,
        {
          code: answer.get('code') ?? '',
          verifier: this.#verifier,
          redirectUri: this.#status.redirectUri!,
        },
        this.#ending.signal,
      );
    } catch (error) {
      return this.#fail(
        googleProblem(error) === 'client_refused'
          ? { reason: 'client_misconfigured', message: null }
          : { reason: 'exchange_failed', message: plainErrorMessage(error) },
      );
    }
    if (this.#isOver) return this.#revokeUnused(tokens);
    const { requestedScopes } = this.#status;
    const grantedScopes = scopesOf(tokens) ?? requestedScopes;
    const missingScopes = requestedScopes.filter((scope) => !grantedScopes.includes(scope));
    this.#status = { ...this.#status, grantedScopes, missingScopes };
    // Each source works without the others, and without the account's name.
    if (!SOURCES.some((scope) => grantedScopes.includes(scope))) {
      this.#revokeUnused(tokens);
      return this.#fail({ reason: 'missing_scope', message: null });
    }
    if (!tokens.refresh_token) {
      this.#revokeUnused(tokens);
      return this.#fail({ reason: 'exchange_failed', message: 'Google gave no lasting access.' });
    }
    this.#saving = this.#save({
      id: this.#status.sessionId!,
      clientId: this.#client.clientId,
      refreshToken: tokens.refresh_token,
      email: emailOf(tokens),
      scopes: grantedScopes,
    });
    await this.#saving;
    if (this.#status.state === 'failed') this.#revokeUnused(tokens);
  }

  async #save(signIn: SavedSignIn): Promise<void> {
    try {
      await saveSecret(this.#service, SECRETS.googleOAuth, JSON.stringify(signIn));
      markConnected(this.#service);
    } catch (error) {
      return this.#fail({ reason: 'keyring_unavailable', message: plainErrorMessage(error) });
    } finally {
      // Even a keyring that gave no answer in time may have saved it.
      this.#service.googleAccess.forget();
    }
    this.#end({ state: 'complete', email: signIn.email });
  }

  /** Ends an access that isn't wanted any more. Nobody waits for that, so a failure is only logged. */
  #revokeUnused(tokens: GoogleTokens): void {
    revokeUnused(this.#service, this.#client, tokens).catch((error) => {
      this.#service.log.warn(`An unused access to Google was not given up. ${plainErrorMessage(error)}`);
    });
  }

  #fail(failure: Pick<GoogleSignInStatus, 'reason' | 'message'>): void {
    this.#end({ state: 'failed', ...failure });
  }

  /** Whatever comes first decides how it ended. */
  #end(outcome: Partial<GoogleSignInStatus>): void {
    if (this.#isOver) return;
    this.#status = { ...this.#status, ...outcome, authUrl: null, finishedAt: isoUtcNow() };
    this.#takeBackExpiry();
    this.#server.close();
    this.#ending.abort();
  }

  get #isOver(): boolean {
    return this.#status.state !== 'pending';
  }
}

/** What Google's page answers when nothing was agreed to. */
function toFailure(refusal: string): Pick<GoogleSignInStatus, 'reason' | 'message'> {
  if (refusal === 'access_denied') return { reason: 'denied', message: null };
  const problem = problemNamed(refusal);
  if (problem === 'client_refused') return { reason: 'client_misconfigured', message: null };
  return problem
    ? { reason: 'denied', message: googleError(problem).message }
    : { reason: 'exchange_failed', message: null };
}

/** Google writes out the short name with which the account's address is asked for. */
function scopesOf({ scope }: GoogleTokens): string[] | null {
  const email = 'https://www.googleapis.com/auth/userinfo.email';
  return scope?.split(' ').map((granted) => (granted === email ? 'email' : granted)) ?? null;
}

/** The account's address. It comes straight from Google, so its signature says nothing new. */
function emailOf({ id_token = '' }: GoogleTokens): string | null {
  const claims = Buffer.from(id_token.split('.')[1] ?? '', 'base64url').toString();
  return readForm(z.object({ email: z.string() }), claims)?.email ?? null;
}
