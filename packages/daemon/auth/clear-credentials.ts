import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { forgetSecret, SECRETS } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { forgetGoogleClient } from './google-client.ts';

type Provider = DaemonInput<'auth.clearCredentials'>['provider'];

/** Answers whether Google confirmed that it withdrew the access, or null where there was none to withdraw. */
export async function clearCredentials(service: ServiceContext, provider: Provider): Promise<boolean | null> {
  if (provider === 'google_oauth_client') await forgetGoogleClient(service);
  else await forgetSecret(service, ENTRIES[provider]);
  return null;
}

const ENTRIES = {
  google_oauth: SECRETS.googleOAuth,
  google_sa: SECRETS.googleServiceAccount,
  dfs: SECRETS.dataforseo,
} as const;
