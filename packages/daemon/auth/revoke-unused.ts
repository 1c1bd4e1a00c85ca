import type { ServiceContext } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { type GoogleClient, type GoogleTokens, revokeToken } from '../sources/google/google-tokens.ts';
import { readSignIn } from './saved-sign-in.ts';

/**
 * Gives up an access that nobody is going to use. Google then ends everything that the account has given the client, so
 * an earlier sign-in that still works keeps it.
 */
export async function revokeUnused(
  service: ServiceContext,
  { clientId }: GoogleClient,
  { access_token, refresh_token }: GoogleTokens,
): Promise<void> {
  const isNeeded = await readSignIn(service.secrets).then(
    (signIn) => signIn?.clientId === clientId,
    // The keyring doesn't say, but without any sign-in so far there can be none in it.
    () => readSetting(service.stores.control, 'google.connected_at') !== null,
  );
  if (!isNeeded) await revokeToken(service, refresh_token ?? access_token);
}
