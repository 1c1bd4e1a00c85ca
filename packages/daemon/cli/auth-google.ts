import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { DaemonClient } from '#engine/socket/daemon-client.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseGoogleClientFile } from '#shared/google-client-file.ts';
import { describeSignInFailure } from '#shared/google-sign-in-failures.ts';
import { command } from './command.ts';
import { targetOf, withService, workspaceOptions } from './workspace-options.ts';

const POLL_MS = 1000;

export default command({
  options: {
    client: {
      type: 'string',
      value: 'file',
      help: 'The JSON file of your own Google client, needed the first time',
    },
    'service-account': {
      type: 'string',
      value: 'file',
      help: "A service account's JSON key, to use in place of a sign-in",
    },
    'business-profile': { type: 'boolean', help: 'Also ask for Business Profile access' },
    ...workspaceOptions,
  },
  async run(values) {
    await withService(targetOf(values), async (client) => {
      const keyFile = values['service-account'];
      if (keyFile) {
        const json = readFileSync(keyFile, 'utf8');
        const { clientEmail } = await client.call('auth.saveGoogleServiceAccount', { json });
        return console.log(`The key of ${clientEmail} is saved in the keyring.`);
      }
      if (values.client) await saveClient(client, values.client);
      await signIn(client, values['business-profile'] ?? false);
    });
  },
});

async function saveClient(client: DaemonClient, path: string): Promise<void> {
  const file = parseGoogleClientFile(readFileSync(path, 'utf8'));
  if (!file) {
    throw new AppError(
      'invalid_input',
      'This is not the file of a Google client of the type "Desktop app".',
      {},
      'Download it in Google Cloud: Google Auth Platform, Clients.',
    );
  }
  await client.call('auth.saveGoogleOAuthClient', { clientId: file.id, clientSecret: file.secret });
}

async function signIn(client: DaemonClient, includeBusinessProfile: boolean): Promise<void> {
  let status = await client.call('auth.googleSignIn.begin', { includeBusinessProfile });
  if (status.authUrl) console.log(`Open this address in your browser to sign in:\n\n${status.authUrl}\n`);
  process.once('SIGINT', () => void client.call('auth.googleSignIn.cancel'));
  while (status.state === 'pending') {
    await pause(POLL_MS);
    status = await client.call('auth.googleSignIn.status');
  }
  if (status.state === 'failed') throw new AppError('unauthorized', describeSignInFailure(status));
  console.log(
    status.state === 'complete'
      ? `Signed in to Google as ${status.email ?? 'an unnamed account'}.`
      : 'The sign-in was cancelled.',
  );
}
