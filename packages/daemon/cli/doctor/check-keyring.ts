import type { DaemonTarget } from '#engine/daemon/await-daemon.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { SystemKeyring } from '../../secrets/system-keyring.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import { withService } from '../workspace-options.ts';
import { type Finding, finding } from './finding.ts';

/** As the service sees it where one answers: its session may be another one than this terminal's. */
export async function checkKeyring(service: DaemonTarget | null): Promise<Finding> {
  const about = 'Keyring';
  const trouble = service
    ? (await withService(service, (client) => client.call('auth.status'))).keyringError
    : await tryKeyring();
  if (trouble === null) return finding('ok', about, 'Sign-ins and keys can be read and saved.');
  return finding('problem', about, `Sign-ins and keys cannot be read. ${trouble}`);
}

async function tryKeyring(): Promise<string | null> {
  try {
    await new SystemKeyring('doctor').read(SECRETS.dataforseo);
    return null;
  } catch (error) {
    const { message, next } = toPlainAppError(error);
    return next ? `${message} ${next}` : message;
  }
}
