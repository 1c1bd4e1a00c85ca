/*
 * Gathers which Google account, keys and client are saved into one status. The client id comes
 * from the settings and everything else from the keyring, so a refusal by the keyring leads to a
 * reduced status that still carries the client id and the reason. Of keys and secrets only their
 * presence is told, while the Google account's email and scopes are given as they are.
 */
import type { AuthStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isKeyringClosed } from '../secrets/keyring-refusal.ts';
import { SECRETS } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { googleError } from '../sources/google/google-problems.ts';
import { readDataForSeoLogin } from './dataforseo-login.ts';
import { readServiceAccount } from './google-service-account.ts';
import { clientOf, readSignIn } from './saved-sign-in.ts';

/** Which sign-ins and keys are saved, as far as the keyring lets itself be read. */
export async function authStatus(service: ServiceContext): Promise<AuthStatus> {
  const clientId = readSetting(service.stores.control, 'google.client_id');
  const source = clientId === null ? 'none' : 'own';
  const client = { clientId, source, bundledAvailable: false } as const;
  try {
    return await openStatus(service, client);
  } catch (error) {
    // Only a closed keyring has a status of its own. Other errors go to the caller, who would
    // otherwise be told to look at the keyring.
    if (!(error instanceof AppError) || !isKeyringClosed(error.code)) throw error;
    return closedStatus(error, client);
  }
}

/**
 * Whether the secret is set can't be said before the keyring was read, so each of the two statuses
 * adds that itself.
 */
type Client = Omit<AuthStatus['googleClient'], 'clientSecret'>;

async function openStatus(service: ServiceContext, client: Client): Promise<AuthStatus> {
  const { secrets } = service;
  // One refused read rejects them all, and authStatus then builds the closed status. A half-filled
  // one can't come out.
  const [signIn, account, clientSecret, dataForSeo, bing, abnLookup, pagespeed] = await Promise.all([
    readSignIn(secrets),
    readServiceAccount(secrets),
    secrets.read(SECRETS.googleOAuthClient),
    readDataForSeoLogin(secrets),
    secrets.read(SECRETS.bing),
    secrets.read(SECRETS.abnLookup),
    secrets.read(SECRETS.pagespeed),
  ]);
  // The sign-in goes before the service account, as in connectedAccount. With both saved the mode
  // is 'oauth' and the account hint is null, yet serviceAccountConfigured is true.
  const mode = signIn ? 'oauth' : account ? 'service_account' : 'none';
  // Only a sign-in can expire here. A null from clientOf is also what makes GoogleAccess refuse
  // with 'access_expired'.
  const hasExpired = signIn !== null && (await clientOf(service, signIn)) === null;
  return {
    googleMode: mode,
    googleConfigured: mode !== 'none',
    googleAccountHint: mode === 'service_account' ? account!.client_email : null,
    dfsConfigured: dataForSeo !== null,
    bingConfigured: bing !== null,
    abrGuidConfigured: abnLookup !== null,
    pagespeedKey: pagespeed === null ? 'not_set' : 'set',
    serviceAccountConfigured: account !== null,
    keyringAvailable: true,
    keyringLocked: false,
    keyringError: null,
    googleClient: { ...client, clientSecret: clientSecret === null ? 'not_set' : 'set' },
    googleAccess: mode === 'none' ? 'not_connected' : hasExpired ? 'expired' : 'connected',
    googleAccountEmail: signIn?.email ?? null,
    googleScopes: signIn?.scopes ?? [],
    googleNextStep: nextStep(mode, hasExpired),
  };
}

function nextStep(mode: AuthStatus['googleMode'], hasExpired: boolean): string | null {
  if (hasExpired) return googleError('access_expired').next!;
  return mode === 'none'
    ? 'Sign in to Google, or save a service account key, in Settings under Sign-ins and keys.'
    : null;
}

/** What can be said while nobody can see what is saved. Left out is what may be left out, since it isn't known. */
function closedStatus(error: AppError, client: Client): AuthStatus {
  // A locked keyring counts as available, since it is there and only has to be opened. With
  // another code both flags are false.
  const locked = error.code === 'secret_store_locked';
  // The filter drops a missing next step, which would leave a space at the end.
  const explanation = [error.message, error.next].filter(Boolean).join(' ');
  return {
    googleMode: 'none',
    googleConfigured: false,
    googleAccountHint: null,
    dfsConfigured: false,
    pagespeedKey: 'unknown',
    keyringAvailable: locked,
    keyringLocked: locked,
    keyringError: explanation,
    googleClient: { ...client, clientSecret: 'unknown' },
    googleAccess: locked ? 'keyring_locked' : 'keyring_unavailable',
    googleAccountEmail: null,
    googleScopes: [],
    googleNextStep: explanation,
  };
}
