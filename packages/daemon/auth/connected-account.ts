import type { SecretStore } from '../secrets/secret-store.ts';
import type { ServiceContext } from '../service-context.ts';
import { type GoogleServiceAccount, readServiceAccount } from './google-service-account.ts';
import { markConnected, readSignIn, type SavedSignIn } from './saved-sign-in.ts';

export type ConnectedAccount = { email: string | null } & (
  | { mode: 'oauth'; signIn: SavedSignIn }
  | { mode: 'service_account'; account: GoogleServiceAccount }
);

/** In whose name Google is asked: the owner's, once signed in, or else a service account's. Null without either. */
export async function connectedAccount(secrets: SecretStore): Promise<ConnectedAccount | null> {
  const signIn = await readSignIn(secrets);
  if (signIn) return { mode: 'oauth', email: signIn.email, signIn };
  const account = await readServiceAccount(secrets);
  return account && { mode: 'service_account', email: account.client_email, account };
}

/** For when an account that was there before is reached anew: with another client, or since the other one is gone. */
export async function markReconnected(service: ServiceContext): Promise<void> {
  if (await connectedAccount(service.secrets)) markConnected(service);
}
