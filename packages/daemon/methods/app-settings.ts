import type { AppSettings } from '#shared/daemon-registry/outputs/daemon-status.ts';
import { authStatus } from '../auth/auth-status.ts';
import { spendHeadroom } from '../paid/spend-headroom.ts';
import type { ServiceContext } from '../service-context.ts';
import { addresses } from '../settings/addresses.ts';
import { readSetting, type SettingValue, saveSetting } from '../settings/workspace-settings.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';

type SpendCaps = SettingValue<'spend.caps'>;

/** The workspace's settings, with what is known of its spending and sign-ins. */
export async function appSettings(service: ServiceContext): Promise<AppSettings> {
  return {
    dataDir: service.stores.layout.root,
    ...addresses(service),
    localTz: workspaceTimeZone(),
    theme: readSetting(service.stores.control, 'appearance.theme'),
    spend: spendHeadroom(service),
    auth: await authStatus(service),
  };
}

/** Caps that aren't given stay as they are. */
export function saveSpendCaps({ stores }: ServiceContext, changes: Partial<SpendCaps>): void {
  saveSetting(stores.control, 'spend.caps', { ...readSetting(stores.control, 'spend.caps'), ...changes });
}
