import { useCall } from '../../bridge/use-call.ts';

/** The workspace's settings, and which keys and sign-ins are saved. */
export function useAppSettings() {
  return useCall('settings.get', {}, { invalidateDomains: ['spend', 'sites'] });
}
