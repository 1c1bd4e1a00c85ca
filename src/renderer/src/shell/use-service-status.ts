import type { AppStatus } from '#bridge/records/app-status.ts';
import { useCall } from '../bridge/use-call.ts';
import { useConnection } from '../bridge/use-connection.ts';

/**
 * How things stand with the service. Not read again each time the link to it changes: reading tries to reach the
 * service, which changes the link.
 */
export function useServiceStatus(): { status: AppStatus | undefined; reload: () => void } {
  const { data, reload } = useCall(
    'app.status',
    {},
    { invalidateDomains: ['runs', 'spend', 'sites', 'triage', 'policy'] },
  );
  const { phase, message } = useConnection();
  const isAway = phase !== 'online' && data?.daemonConnected;
  return { status: isAway ? withoutService(data, message) : data, reload };
}

/** What only the service knows is unknown from the moment it is away. */
function withoutService(last: AppStatus, errorMessage: string | null): AppStatus {
  return {
    ...last,
    daemonConnected: false,
    daemonOutdated: false,
    daemonNewer: false,
    mcpRunning: false,
    activeRunsCount: null,
    siteCount: null,
    spend: null,
    errorMessage,
  };
}
