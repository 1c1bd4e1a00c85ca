import { createPrivateKey } from 'node:crypto';
import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { readForm } from '#shared/read-form.ts';
import type { SecretStore } from '../secrets/secret-store.ts';
import { SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { markConnected } from './saved-sign-in.ts';

/** What signing in takes of Google's key file. The rest is dropped: a Windows credential has little room. */
const accountForm = z.object({
  type: z.literal('service_account'),
  client_email: z.email(),
  private_key_id: z.string(),
  private_key: z.string(),
});
export type GoogleServiceAccount = z.infer<typeof accountForm>;

export async function saveServiceAccount(
  service: ServiceContext,
  keyFile: string,
): Promise<GoogleServiceAccount> {
  const account = readForm(accountForm, keyFile);
  if (!account || !isPrivateKey(account.private_key)) {
    throw new AppError(
      'invalid_input',
      "This isn't the key of a Google service account.",
      { field: 'json' },
      'Paste the whole JSON file that Google Cloud gave you when you added a key to the service account.',
    );
  }
  await saveSecret(service, SECRETS.googleServiceAccount, JSON.stringify(account));
  markConnected(service);
  service.googleAccess.forget();
  return account;
}

export async function readServiceAccount(secrets: SecretStore): Promise<GoogleServiceAccount | null> {
  return readForm(accountForm, await secrets.read(SECRETS.googleServiceAccount));
}

function isPrivateKey(pem: string): boolean {
  try {
    return createPrivateKey(pem).asymmetricKeyType === 'rsa';
  } catch {
    return false;
  }
}
