import type { GoogleSignInStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import type { ServiceContext } from '../service-context.ts';
import { googleError } from '../sources/google/google-problems.ts';
import { readGoogleClient } from './google-client.ts';
import { IDLE, SignInAttempt, type SignInOptions } from './sign-in-attempt.ts';

/** The owner's sign-in to Google, one attempt at a time. */
export class GoogleSignIn {
  readonly #context: () => ServiceContext;
  #attempt: SignInAttempt | null = null;

  constructor(context: () => ServiceContext) {
    this.#context = context;
  }

  get status(): GoogleSignInStatus {
    return this.#attempt?.status ?? IDLE;
  }

  /** Takes the place of an attempt that is still waiting. */
  async begin(options: SignInOptions): Promise<GoogleSignInStatus> {
    const service = this.#context();
    const client = await readGoogleClient(service);
    if (!client) throw googleError('client_missing');
    const earlier = this.#attempt;
    const attempt = new SignInAttempt(service, client, options);
    this.#attempt = attempt;
    // Its port may be the one that is wanted again.
    await earlier?.cancel();
    await attempt.open(options);
    return attempt.status;
  }

  async cancel(): Promise<GoogleSignInStatus> {
    await this.#attempt?.cancel();
    return this.status;
  }
}
