/*
 * Keeps the owner's OAuth client in two places, the id in the settings and the secret among the
 * secrets, and hands it out only when both are there. Saving and deleting end by forgetting the
 * Google token in use, which was obtained with the client as it was before.
 */
import { AppError } from '#shared/errors/app-error.ts';
import {
  GOOGLE_CLIENT_ID_PATTERN,
  GOOGLE_CLIENT_ID_SUFFIX,
  GOOGLE_CLIENT_SECRET_PATTERN,
} from '#shared/google-client.ts';
import { deleteSecret, SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { readSetting, saveSetting } from '../settings/workspace-settings.ts';
import type { GoogleClient } from '../sources/google/google-tokens.ts';

/** Saves the owner's own OAuth client. Without a secret, the one saved with the same id stays. */
export async function saveGoogleClient(
  service: ServiceContext,
  id: string,
  secret: string,
): Promise<{ clientId: string; clientSecret: 'set' | 'not_set' }> {
  const { secrets, stores, googleAccess } = service;
  const clientId = id.trim();
  const clientSecret = secret.trim();
  if (!GOOGLE_CLIENT_ID_PATTERN.test(clientId)) {
    throw new AppError(
      'invalid_input',
      `That does not look like a Google OAuth client ID (it ends in ${GOOGLE_CLIENT_ID_SUFFIX}).`,
      { field: 'clientId' },
    );
  }
  if (clientSecret !== '' && !GOOGLE_CLIENT_SECRET_PATTERN.test(clientSecret)) {
    throw new AppError('invalid_input', 'That does not look like a Google client secret.', {
      field: 'clientSecret',
    });
  }

  // A given secret is saved. Without one, a changed id deletes the old secret, which belongs to
  // another client, and an unchanged id keeps it. The comparison has to come before the new id is
  // saved, or the two would always be equal and the old secret would stay beside a foreign id.
  if (clientSecret !== '') await saveSecret(service, SECRETS.googleOAuthClient, clientSecret);
  else if (readSetting(stores.control, 'google.client_id') !== clientId) {
    await deleteSecret(service, SECRETS.googleOAuthClient);
  }
  saveSetting(stores.control, 'google.client_id', clientId);
  googleAccess.forget();
  // Read back because, when no secret was given, only the store can tell whether one was kept.
  const saved = await secrets.read(SECRETS.googleOAuthClient);
  return { clientId, clientSecret: saved === null ? 'not_set' : 'set' };
}

/** The client to sign in with, or null while its id or its secret is missing. */
export async function readGoogleClient({ secrets, stores }: ServiceContext): Promise<GoogleClient | null> {
  const clientId = readSetting(stores.control, 'google.client_id');
  const clientSecret = await secrets.read(SECRETS.googleOAuthClient);
  // Half a client counts as none, so callers needn't check the parts.
  return clientId !== null && clientSecret !== null ? { clientId, clientSecret } : null;
}

/**
 * The saved sign-in isn't deleted along with the client.
 */
export async function deleteGoogleClient(service: ServiceContext): Promise<void> {
  await deleteSecret(service, SECRETS.googleOAuthClient);
  saveSetting(service.stores.control, 'google.client_id', null);
  service.googleAccess.forget();
}
