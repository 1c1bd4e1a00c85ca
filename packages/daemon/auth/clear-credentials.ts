import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { deleteSecret, SECRETS } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { revokeToken } from '../sources/google/google-tokens.ts';
import { markReconnected } from './connected-account.ts';
import { deleteGoogleClient } from './google-client.ts';
import { readSignIn } from './saved-sign-in.ts';

type Provider = DaemonInput<'auth.clearCredentials'>['provider'];

/** Answers whether Google confirmed that it withdrew the access, or null where there was none to withdraw. */
export async function clearCredentials(service: ServiceContext, provider: Provider): Promise<boolean | null> {
  switch (provider) {
    case 'google_oauth':
      return signOut(service);
    case 'google_oauth_client':
      await deleteGoogleClient(service);
      return null;
    case 'google_sa':
      await deleteSecret(service, SECRETS.googleServiceAccount);
      service.googleAccess.forget();
      return null;
    case 'dfs':
      await deleteSecret(service, SECRETS.dataforseo);
      return null;
  }
}

async function signOut(service: ServiceContext): Promise<boolean | null> {
  const signIn = await readSignIn(service.secrets);
  // First here, where it has to end whether or not Google can be reached.
  await deleteSecret(service, SECRETS.googleOAuth);
  service.googleAccess.forget();
  const isRevoked = signIn && (await revokeToken(service, signIn.refreshToken));
  // A service account that was saved as well takes its place.
  await markReconnected(service);
  return isRevoked;
}
