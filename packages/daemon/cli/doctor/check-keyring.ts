import type { DaemonTarget } from '#engine/daemon/await-daemon.ts';
import { SystemKeyring } from '../../secrets/system-keyring.ts';
import { SECRETS } from '../../secrets/workspace-secrets.ts';
import { withService } from '../workspace-options.ts';
import { type Diagnosis, found } from './diagnosis.ts';

/** As the service sees it where one answers: its session may be another one than this terminal's. */
export async function checkKeyring(service: DaemonTarget | null): Promise<Diagnosis> {
  if (service) {
    const { keyringError } = await withService(service, (client) => client.call('auth.status'));
    if (keyringError !== null) return found('problem', keyringError);
  } else {
    await new SystemKeyring('doctor').read(SECRETS.dataforseo);
  }
  return found('ok', 'Sign-ins and keys can be read and saved.');
}
