/*
 * Reads and changes the settings, translating between the daemon's names and the window's. Both
 * calls end in toWindowSettings, which joins the daemon's settings with a readable scheduler
 * interval from a separate status call. That second call may fail without spoiling the answer.
 */
import type { AppSettings as WindowSettings } from '#bridge/calls/settings-calls.ts';
import { computerTimeZone } from '#shared/computer-time-zone.ts';
import type { AppSettings } from '#shared/daemon-registry/outputs/daemon-status.ts';
import { keyringStatus } from './app.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

/**
 * The const assertion keeps the values as literal types, so they fit the window's own set of
 * modes.
 */
const GOOGLE_MODES = { oauth: 'oauth_pkce', service_account: 'service_account', none: 'none' } as const;
/**
 * Null keeps "the daemon can't tell" apart from "no key saved".
 */
const PAGESPEED_KEY_SAVED = { set: true, not_set: false, unknown: null };

export function settingsHandlers(daemon: Daemon) {
  return {
    'settings.get': async () => {
      // Neither call needs the other, so they run together. A rejected status call becomes null
      // inside schedulerCadence, so it doesn't reject this pair.
      const [settings, cadence] = await Promise.all([daemon.call('settings.get'), schedulerCadence(daemon)]);
      return toWindowSettings(settings, cadence);
    },
    'settings.update': async ({ runCapMicros, dailyCapMicros, monthlySiteCapMicros }) => {
      // The monthly cap is renamed on the way out and back again in toWindowSettings; both places
      // must agree.
      const caps = given({
        runCapMicros,
        dailyCapMicros,
        defaultMonthlySiteCapMicros: monthlySiteCapMicros,
      });
      const settings = await daemon.call('settings.updateSpendCaps', caps);
      return toWindowSettings(settings, await schedulerCadence(daemon));
    },
  } satisfies Partial<AppHandlers>;
}

/**
 * Fields the daemon may leave out get a fallback: an absent serviceAccountConfigured is judged by
 * whether the service account mode is in use, and an absent pagespeedKey counts as unknown.
 * dfsLoginMasked is a fixed sentence, never the login itself.
 */
function toWindowSettings({ auth, spend, ...settings }: AppSettings, cadence: string | null): WindowSettings {
  const { googleClient } = auth;
  return {
    googleAuthMode: GOOGLE_MODES[auth.googleMode],
    googleAccountEmail: auth.googleAccountEmail ?? auth.googleAccountHint,
    googleAccess: auth.googleAccess,
    googleClientId: googleClient.clientId,
    googleClientSecret: googleClient.clientSecret,
    googleScopes: auth.googleScopes,
    googleNextStep: auth.googleNextStep,
    ...given({ googleClientSource: googleClient.source, googleBundledClient: googleClient.bundledAvailable }),
    dfsConfigured: auth.dfsConfigured,
    dfsLoginMasked: auth.dfsConfigured ? 'Stored in the system keyring' : null,
    bingKeySaved: auth.bingConfigured ?? false,
    abrGuidSaved: auth.abrGuidConfigured ?? false,
    pagespeedKeySaved: PAGESPEED_KEY_SAVED[auth.pagespeedKey ?? 'unknown'],
    serviceAccountSaved: auth.serviceAccountConfigured ?? auth.googleMode === 'service_account',
    spendCaps: {
      runCapMicros: spend.runCapMicros,
      dailyCapMicros: spend.dailyCapMicros,
      monthlySiteCapMicros: spend.defaultMonthlySiteCapMicros,
    },
    schedulerCadence: cadence,
    mcpPort: settings.mcpPort,
    mcpRunning: Boolean(settings.mcpAddress),
    socketPath: settings.socketPath,
    dataDir: settings.dataDir,
    localTz: settings.localTz || computerTimeZone(),
    secretStoreStatus: keyringStatus(auth),
    ...given({ theme: settings.theme }),
  };
}

/** How often the service looks for due work; null when it doesn't say. */
async function schedulerCadence(daemon: Daemon): Promise<string | null> {
  const status = await daemon.call('daemon.status').catch(() => null);
  return describeInterval(status?.runtime?.scheduler?.intervalMs);
}

function describeInterval(milliseconds = 0): string | null {
  // A missing interval becomes 0 through the default and ends here, as do negative and non-finite
  // ones.
  if (!Number.isFinite(milliseconds) || milliseconds <= 0) return null;
  // 20,000 ms rounds to 0 minutes and reads "every 20 s"; 90,000 ms rounds up to "every 2 min".
  const minutes = Math.round(milliseconds / 60_000);
  if (minutes < 1) return `every ${Math.round(milliseconds / 1000)} s`;
  // Only whole hours are told in hours: 120 minutes give "every 2 h", but 90 stay "every 90 min".
  return minutes % 60 === 0 ? `every ${minutes / 60} h` : `every ${minutes} min`;
}
