/*
 * Hands keys and sign-ins to the daemon and answers with a confirmation. Three calls simply wait
 * for the daemon and then say saved; the sign-in call goes through saveSignIn, which picks the
 * daemon method by kind and words the message. No failure is caught here, so a rejected daemon
 * call also rejects the handler and saved: true is not sent.
 */
import type { BridgeRequest } from '#bridge/bridge-types.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

/** Secrets pass through here once, on their way to the keyring, and no answer carries one back. */
export function secretHandlers(daemon: Daemon) {
  return {
    'settings.saveSecret': async (input) => ({ saved: true, message: await saveSignIn(daemon, input) }),
    'pagespeed.saveApiKey': async ({ apiKey }) => {
      await daemon.call('pagespeed.saveApiKey', { apiKey });
      return { saved: true };
    },
    'bing.saveApiKey': async ({ apiKey }) => {
      await daemon.call('bing.saveApiKey', { apiKey });
      return { saved: true };
    },
    'au.saveAbrGuid': async ({ guid }) => {
      await daemon.call('au.saveAbrGuid', { guid });
      return { saved: true };
    },
  } satisfies Partial<AppHandlers>;
}

/** Answers what was saved, in words. */
async function saveSignIn(
  daemon: Daemon,
  { kind, login = '', secret }: BridgeRequest<'settings.saveSecret'>,
): Promise<string> {
  // Trimming comes first, so a login of spaces alone counts as missing in the cases that require
  // one.
  const name = login.trim();
  switch (kind) {
    case 'dfs_credentials': {
      if (!name) throw new AppError('invalid_input', 'DataForSEO login email is required.');
      // The password goes out exactly as given, unlike the OAuth client secret below, which is
      // trimmed.
      const { checked } = await daemon.call('auth.saveDfsCredentials', { login: name, password: secret });
      const stored = 'DataForSEO credentials stored in OS SecretStore.';
      // When checked is false the call still succeeds; the message only adds that the check could
      // not be made.
      return checked ? stored : `${stored} DataForSEO could not be asked whether it accepts them.`;
    }
    case 'google_service_account': {
      const { clientEmail } = await daemon.call('auth.saveGoogleServiceAccount', { json: secret });
      return `Google Service Account (${clientEmail}) stored in OS SecretStore.`;
    }
    case 'google_oauth_client': {
      if (!name) {
        throw new AppError(
          'invalid_input',
          'The Google OAuth client ID is required.',
          {},
          'Copy the client ID from Google Cloud: Google Auth Platform, Clients, your Desktop app client.',
        );
      }
      const client = await daemon.call('auth.saveGoogleOAuthClient', {
        clientId: name,
        clientSecret: secret.trim(),
      });
      // The wording follows what the daemon reports as set, not what was typed.
      const where = client.clientSecret === 'set' ? 'stored in the keyring' : 'not set';
      return `Google OAuth client saved (${client.clientId}); client secret ${where}.`;
    }
  }
}
