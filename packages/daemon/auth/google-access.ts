import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import { Pace } from '../jobs/pace.ts';
import type { ServiceContext } from '../service-context.ts';
import { googleError, googleProblem } from '../sources/google/google-problems.ts';
import {
  type GoogleTokens,
  tokensForServiceAccount,
  tokensForSignIn,
} from '../sources/google/google-tokens.ts';
import { connectedAccount } from './connected-account.ts';
import { clientOf, markEnded } from './saved-sign-in.ts';

interface Token {
  value: string;
  endsAt: number;
}

/** A token that ends while a request is on its way is of no use. */
const MARGIN_MS = 60_000;
/** Google allows an account 1,200, and other programs may ask in its name too. */
const SEARCHES_A_MINUTE = 1_000;

/**
 * The token with which everything is asked of Google: the sign-in's, or else the service account's. It is renewed
 * once for everybody who waits for it.
 */
export class GoogleAccess {
  /** How fast Search Console may be asked for figures, by everybody together. */
  readonly searches = new Pace(SEARCHES_A_MINUTE);
  readonly #context: () => ServiceContext;
  #token: Token | null = null;
  #renewal: Promise<Token> | null = null;

  constructor(context: () => ServiceContext) {
    this.#context = context;
  }

  async token(): Promise<string> {
    const service = this.#context();
    if (this.#token && this.#token.endsAt - MARGIN_MS > Date.now()) return this.#token.value;
    this.#renewal ??= newToken(service);
    const renewal = this.#renewal;
    try {
      const token = await renewal;
      // The sign-in may have changed meanwhile, and the token would be another account's.
      if (this.#renewal === renewal) this.#token = token;
      return token.value;
    } finally {
      if (this.#renewal === renewal) this.#renewal = null;
    }
  }

  /** Another token, in place of one that Google refused. */
  tokenAfter(refused: string): Promise<string> {
    if (this.#token?.value === refused) this.#token = null;
    return this.token();
  }

  /** Has to be called whenever a sign-in, a key or the client was changed. */
  forget(): void {
    this.#token = null;
    this.#renewal = null;
  }
}

async function newToken(service: ServiceContext): Promise<Token> {
  const { access_token, expires_in } = await requestTokens(service);
  return { value: access_token, endsAt: Date.now() + expires_in * 1000 };
}

async function requestTokens(service: ServiceContext): Promise<GoogleTokens> {
  const account = await connectedAccount(service.secrets);
  if (!account) throw googleError('not_connected');
  if (account.mode === 'service_account') {
    const scopes = [GOOGLE_SCOPES.searchConsole, GOOGLE_SCOPES.analytics];
    return tokensForServiceAccount(service, account.account, scopes);
  }
  const { signIn } = account;
  const client = await clientOf(service, signIn);
  if (!client) throw googleError('access_expired');
  try {
    return await tokensForSignIn(service, client, signIn.refreshToken);
  } catch (error) {
    if (googleProblem(error) === 'access_expired') markEnded(service, signIn);
    throw error;
  }
}
