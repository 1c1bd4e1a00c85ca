/*
 * Gathers the service status, the app settings and the backup schedule, and turns them with the
 * caller's site count into one checklist. A source that has not answered goes in as null, which
 * stands for not known rather than for missing.
 */
import { type ChecklistItem, deriveSetupChecklist } from '#shared/setup/setup-checklist.ts';
import { SETUP_STEP_IDS } from '#shared/setup/setup-steps.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { useAppSettings } from '../../settings/use-app-settings.ts';

/** What is really set up, in the order of the steps. */
export function useChecklist(siteCount: number | null): ChecklistItem[] {
  const service = useCall('service.status', {}).data;
  const settings = useAppSettings().data;
  // Nothing in a closed keyring is known to be missing.
  const isKeyringOpen = settings?.secretStoreStatus === 'unlocked';
  const backup = useCall('backup.schedule', {}, { invalidateDomains: ['runs', 'triage'] }).data;
  // A service that isn't available is passed on as 'unsupported', whatever its kind. Array sorting
  // is stable, so items of the same step keep the order in which they were derived.
  return deriveSetupChecklist({
    service: service
      ? {
          kind: service.available ? service.kind : 'unsupported',
          installed: service.installed,
          enabled: service.enabled,
          answer: service.offerAnswer,
        }
      : null,
    googleAccess: settings?.googleAccess ?? null,
    pagespeedKey: settings?.pagespeedKeySaved ?? null,
    dataforseo: isKeyringOpen ? settings.dfsConfigured : null,
    siteCount,
    backup: backup
      ? { ...backup.settings, hasPassphrase: isKeyringOpen ? backup.hasPassphrase : null }
      : null,
  }).sort((one, other) => SETUP_STEP_IDS.indexOf(one.step) - SETUP_STEP_IDS.indexOf(other.step));
}
