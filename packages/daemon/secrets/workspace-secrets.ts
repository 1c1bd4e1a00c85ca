import { SECRET_SERVICES } from '#engine/keyring/secret-services.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { keyAlone } from '#shared/key-alone.ts';
import type { ServiceContext } from '../service-context.ts';

/** The names under which the keyring holds the secrets of the whole workspace. */
export const SECRETS = {
  ...SECRET_SERVICES,
  bing: 'bing-webmaster-tools',
  abnLookup: 'abn-lookup',
  pagespeed: 'pagespeed-insights',
  /** Encrypts the nightly backups. */
  backup: 'backup-passphrase',
  /** Signs what the alert webhook is sent. */
  alertWebhook: 'alert-webhook',
  /** Where it is sent. Many receivers know their senders by a token in the path. */
  alertWebhookAddress: 'alert-webhook-address',
} as const;

export type SecretName = (typeof SECRETS)[keyof typeof SECRETS];

type Holder = Pick<ServiceContext, 'secrets' | 'events'>;

export async function saveSecret(
  { secrets, events }: Holder,
  name: SecretName,
  secret: string,
): Promise<void> {
  await secrets.save(name, secret);
  tellOfSignIns(events);
}

/** Answers whether there was one. */
export async function deleteSecret({ secrets, events }: Holder, name: SecretName): Promise<boolean> {
  const removed = await secrets.remove(name);
  tellOfSignIns(events);
  return removed;
}

/** What was pasted as a key, or what is wrong with it. */
export function pastedKey(text: string, field: string): string {
  const key = keyAlone(text);
  if (key === '') throw new AppError('invalid_input', 'There is no key to save.', { field });
  if (/\s/.test(key)) {
    const message = 'A key has no spaces or line breaks in it. Copy the key alone.';
    throw new AppError('invalid_input', message, { field });
  }
  // Most keys are sent in a header, which can hold no other signs.
  if (/[^\x21-\x7e\x80-\xff]/.test(key)) {
    const message = 'There is a sign in this that no key has, such as "…". Copy the whole key.';
    throw new AppError('invalid_input', message, { field });
  }
  return key;
}

/** No database changes with the keyring, so nothing else tells the settings and the Inbox. */
export function tellOfSignIns(events: Holder['events']): void {
  for (const domain of ['spend', 'triage'] as const) events.invalidate(domain);
}
