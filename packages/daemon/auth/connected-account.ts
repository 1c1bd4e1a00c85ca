import type { SecretStore } from '../secrets/secret-store.ts';
import { type GoogleServiceAccount, readServiceAccount } from './google-service-account.ts';
import { readSignIn, type SavedSignIn } from './saved-sign-in.ts';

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
