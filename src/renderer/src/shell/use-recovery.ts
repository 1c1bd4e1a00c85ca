import type { RecoveryStatus } from '#bridge/records/recovery-status.ts';
import { useCall } from '../bridge/use-call.ts';
import { useEvent } from '../bridge/use-event.ts';
import type { useServiceStatus } from './use-service-status.ts';

/** What keeps the service from starting, when that is a store. It then takes the place of the whole window. */
export function useRecovery(service: ReturnType<typeof useServiceStatus>): {
  status: RecoveryStatus | null;
  reload: () => void;
} {
  const isDown = service.status?.daemonConnected === false;
  const { data, reload } = useCall('recovery.status', {}, { enabled: isDown });
  const status = data?.needed ? data : null;
  useEvent('daemon.connection', ({ connected }) => {
    if (!connected) reload();
    // The recovery screen stands alone: the rest of the window, which would read again, is not mounted.
    else if (status) service.reload();
  });
  return { status, reload };
}
