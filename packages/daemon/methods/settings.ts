import type { AppSettings } from '#shared/daemon-registry/outputs/daemon-status.ts';
import { authStatus } from '../auth/auth-status.ts';
import { spendHeadroom } from '../paid/spend-headroom.ts';
import type { Handlers } from '../server/handler.ts';
import type { ServiceContext } from '../service-context.ts';
import { addresses } from '../settings/addresses.ts';
import { readSetting, saveSetting } from '../settings/workspace-settings.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

export const settingsHandlers = {
  'settings.get': (_input, service) => appSettings(service),
  'settings.updateSpendCaps': (caps, service) => {
    const { control } = service.stores;
    // Caps that aren't given stay as they are.
    saveSetting(control, 'spend.caps', { ...readSetting(control, 'spend.caps'), ...caps });
    return appSettings(service);
  },
  'settings.setTheme': async ({ theme }, service) => {
    saveSetting(service.stores.control, 'appearance.theme', theme);
    return { theme, settings: await appSettings(service) };
  },
} satisfies Partial<Handlers>;

/** The workspace's settings, with what is known of its spending and sign-ins. */
async function appSettings(service: ServiceContext): Promise<AppSettings> {
  return {
    dataDir: service.stores.layout.root,
    ...addresses(service),
    localTz: workspaceTimeZone(),
    theme: readSetting(service.stores.control, 'appearance.theme'),
    spend: spendHeadroom(service),
    auth: await authStatus(service),
  };
}
