import { z } from 'zod';
import { readForm } from '#shared/read-form.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { SecretStore } from '../secrets/secret-store.ts';
import { SECRETS, tellOfSignIns } from '../secrets/workspace-secrets.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { readSetting, saveSetting } from '../settings/workspace-settings.ts';
import { readGoogleClient } from './google-client.ts';

const signInForm = z.object({
  id: z.string(),
  /** Google takes the token only from the client it was given to. */
  clientId: z.string(),
  refreshToken: z.string(),
  email: z.string().nullable(),
  scopes: z.array(z.string()),
});
/** The owner's sign-in to Google, as the keyring holds it. */
export type SavedSignIn = z.infer<typeof signInForm>;

export async function readSignIn(secrets: SecretStore): Promise<SavedSignIn | null> {
  return readForm(signInForm, await secrets.read(SECRETS.googleOAuth));
}

/** The client with which a sign-in can still be used, or null when only another sign-in helps. */
export async function clientOf(service: ServiceContext, { id, clientId }: SavedSignIn) {
  if (readSetting(service.stores.control, 'google.ended_sign_in') === id) return null;
  const client = await readGoogleClient(service);
  return client?.clientId === clientId ? client : null;
}

/** Remembers that Google was given an account to know us by. What it refused before that is over. */
export function markConnected({ stores }: Stored): void {
  saveSetting(stores.control, 'google.connected_at', isoUtcNow());
}

/** Remembers that Google has ended a sign-in. By its id, since another may have taken its place meanwhile. */
export function markEnded({ stores, events }: ServiceContext, { id }: SavedSignIn): void {
  saveSetting(stores.control, 'google.ended_sign_in', id);
  tellOfSignIns(events);
}
