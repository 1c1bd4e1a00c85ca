import type { BridgeAnswer } from '#bridge/bridge-types.ts';
import { parseSetupProgress } from '#bridge/setup-progress.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { noServiceReason, readServiceStatus } from '../setup/service-status.ts';
import type { SetupHost } from '../setup/setup-host.ts';
import type { AppHandlers } from './app-handlers.ts';

const NOT_INSTALLED = 'The login service is not set up on this computer, so there is nothing to turn off.';

/** The setup guide's progress, and the login service. Both work without the background service. */
export function setupHandlers(host: SetupHost) {
  return {
    'setup.state': async () => ({ progress: host.readProgress() }),
    'setup.save': async (input) => {
      const progress = parseSetupProgress(input.progress);
      if (!progress) throw new Error('The setup progress could not be read.');
      host.writeProgress(progress);
      return { progress };
    },
    'service.status': () => readServiceStatus(host),
    'service.enable': async () => {
      const status = await readServiceStatus(host);
      if (!status.applies) return { ok: false, error: status.reason ?? noServiceReason(), status };
      // First the answer, so that nobody is asked while the service changes hands.
      host.writeOfferAnswer('accepted');
      return changed(host, host.enableService(), 'The login service could not be turned on.');
    },
    'service.decline': async () => {
      host.writeOfferAnswer('declined');
      return readServiceStatus(host);
    },
    'service.disable': async () => {
      const status = await readServiceStatus(host);
      if (!status.applies) return { ok: false, error: status.reason ?? noServiceReason(), status };
      if (!status.installed) return { ok: false, error: NOT_INSTALLED, status };
      host.writeOfferAnswer('declined');
      return changed(host, host.disableService(), 'The login service could not be turned off.');
    },
  } satisfies Partial<AppHandlers>;
}

/** How a change went. A failure of it is an answer too, since the status after it is of use. */
async function changed(
  host: SetupHost,
  change: ReturnType<SetupHost['enableService']>,
  failed: string,
): Promise<BridgeAnswer<'service.enable'>> {
  const { ok, error } = await change.catch((error) => ({ ok: false, error: plainErrorMessage(error) }));
  return { ok, error: ok ? null : error || failed, status: await readServiceStatus(host) };
}
