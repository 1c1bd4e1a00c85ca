import type { BridgeAnswer } from '#bridge/bridge-types.ts';
import { computerTimeZone } from '#shared/computer-time-zone.ts';
import type { AuthStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { toErrorBody } from '../bridge/error-body.ts';
import { openExternalChecked } from '../window/external-link.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';

export function appHandlers(daemon: Daemon, host: AppHandlerHost) {
  return {
    'app.status': () => appStatus(daemon, host.appVersion),
    'app.restartService': async () => {
      await daemon.restartService();
      return { restarted: true };
    },
    'app.unlockSecretStore': async () => {
      const auth = await daemon.call('auth.status');
      const status = keyringStatus(auth);
      const reason = status === 'unlocked' ? null : auth.keyringError;
      return { status, message: reason ?? KEYRING_WORDS[status] };
    },
    'app.openExternal': async ({ url }) => {
      await openExternalChecked(url, host.openExternal);
      return { opened: true };
    },
    'app.chooseDirectory': async ({ title, defaultPath }) => ({
      path: await host.chooseDirectory(title, defaultPath),
    }),
    'app.chooseFile': async ({ title, extensions }) => ({
      path: await host.chooseFile(title, extensions),
    }),
    'app.takeOpenLink': async () => ({ target: host.takeOpenLink() }),
    'activity.list': ({ siteUid, ...filter }) =>
      daemon.call('activity.list', siteUid ? { siteUid, ...filter } : filter),
  } satisfies Partial<AppHandlers>;
}

type KeyringStatus = 'unlocked' | 'locked' | 'unavailable';

const KEYRING_WORDS: Record<KeyringStatus, string> = {
  unavailable: 'OS SecretStore is unavailable on this session.',
  locked: 'Your desktop keyring is locked. Unlock it in your session and retry.',
  unlocked: 'OS SecretStore is unlocked and ready.',
};

export function keyringStatus({ keyringAvailable, keyringLocked }: AuthStatus): KeyringStatus {
  if (!keyringAvailable) return 'unavailable';
  return keyringLocked ? 'locked' : 'unlocked';
}

/** How things stand, also while the service is away: the window shows itself by this. */
async function appStatus(daemon: Daemon, appVersion: string): Promise<BridgeAnswer<'app.status'>> {
  const { managedByApp, daemonPid, socketPath, dataDir, mcpPort } = daemon.getConnectionInfo();
  const known = { appVersion, daemonManagedByApp: managedByApp };
  try {
    const status = await daemon.call('daemon.status');
    return {
      ...known,
      daemonConnected: true,
      daemonOutdated: daemon.getConnectionInfo().isOutdated,
      daemonNewer: daemon.getConnectionInfo().isNewer,
      daemonPid: status.pid,
      socketPath: status.socketPath,
      dataDir: status.dataDir,
      mcpPort: status.mcpPort,
      mcpRunning: Boolean(status.mcpAddress),
      secretStoreStatus: keyringStatus(status.auth),
      activeRunsCount: status.activeJobs.length,
      siteCount: status.siteCount,
      spend: {
        ...status.spend,
        localTz: status.spend.localTz || computerTimeZone(),
        monthlyDefaultCapMicros: status.spend.defaultMonthlySiteCapMicros,
        monthSpentMicros: status.spend.mtdTotalMicros,
      },
      errorMessage: null,
      daemonState: 'online',
    };
  } catch (error) {
    const { state } = daemon.getConnectionInfo();
    return {
      ...known,
      daemonConnected: false,
      daemonOutdated: false,
      daemonNewer: false,
      daemonPid,
      socketPath,
      dataDir,
      mcpPort: mcpPort || null,
      mcpRunning: false,
      secretStoreStatus: 'unknown',
      activeRunsCount: null,
      siteCount: null,
      spend: null,
      errorMessage: toErrorBody(error).message || 'The daemon did not answer.',
      daemonState: state === 'restoring' || state === 'starting' ? state : 'offline',
    };
  }
}
