import { join } from 'node:path';
import { decideSetupLaunch } from '#bridge/setup-progress.ts';
import { SERVICE_PREFS_FILENAME } from '#engine/daemon/login-service/offer-answer.ts';
import type { ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { ShellSettings } from '#shell/settings.ts';
import { askQuestion, showNotice } from '#shell/system/dialogs.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import { forReader } from '../bridge/error-body.ts';
import type { DaemonConnector } from '../connector/daemon-connector.ts';
import { readSetupProgressFile, SETUP_PREFS_FILENAME } from '../setup/setup-progress-file.ts';
import { maybeOfferBackgroundService } from './offer-background-service.ts';
import { serviceOfferAgainCopy, serviceOfferCopy } from './offer-copy.ts';

/** Asks the owner over the window whether the service should start at login. The application goes on whatever comes of it. */
export async function offerBackgroundServiceOnce(
  connector: DaemonConnector,
  shell: ShellSettings,
  window: ShellWindow,
): Promise<void> {
  const manager = connector.serviceManager;
  if (!manager) return;
  try {
    const { outcome, error } = await maybeOfferBackgroundService({
      prefsFile: join(shell.folder, SERVICE_PREFS_FILENAME),
      query: () => manager.status(),
      whenWindowReady: () => whenFocused(window),
      ask: (again) => askServiceOffer(shell, window, manager, again),
      enable: () => connector.enableBackgroundService(),
      deferToSetup: () => setupGuideOpens(connector, join(shell.folder, SETUP_PREFS_FILENAME)),
    });
    if (outcome === 'enable-failed') await tellFailure(shell, manager, error!);
  } catch (error) {
    console.error('[drumel] background service offer failed:', plainErrorMessage(error));
  }
}

/** The question must never come up over somebody's other work. False where the window closes first. */
function whenFocused(window: ShellWindow): Promise<boolean> {
  if (!window.isOpen || window.isFocused) return Promise.resolve(window.isOpen);
  return new Promise((resolve) => {
    window.once('focused', () => resolve(true));
    window.once('closed', () => resolve(false));
  });
}

/** Goes with the window, and then fails, so that the next launch asks again. */
async function askServiceOffer(
  shell: ShellSettings,
  window: ShellWindow,
  { kind }: ServiceManager,
  again: boolean,
): Promise<boolean> {
  if (!window.isOpen)
    throw new Error('The window closed before the background service question could be shown.');
  const closing = new AbortController();
  window.once('closed', () => closing.abort());
  const { detail, ...copy } = again ? serviceOfferAgainCopy(kind) : serviceOfferCopy(kind);
  return askQuestion(shell, { ...copy, detail: forReader(detail), refuse: 'Not now' }, closing.signal);
}

/** As the window itself decides it. */
async function setupGuideOpens(connector: DaemonConnector, progressFile: string): Promise<boolean> {
  const progress = readSetupProgressFile(progressFile);
  const siteCount = progress ? null : (await connector.call('sites.list', undefined, 10_000)).sites.length;
  return decideSetupLaunch(progress, siteCount).open;
}

function tellFailure(
  shell: ShellSettings,
  { kind, displayName }: ServiceManager,
  error: string,
): Promise<void> {
  const message =
    kind === 'systemd'
      ? 'Could not enable the systemd user service.'
      : `Could not set up the ${displayName}.`;
  const detail = `${error}\n\n${PRODUCT_NAME} keeps running its own background service instead. Try \`${CLI_NAME} service enable\` in a terminal, or run \`${CLI_NAME} doctor\`.`;
  return showNotice(shell, { title: 'Background service', message, detail: forReader(detail) });
}
