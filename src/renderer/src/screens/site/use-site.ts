import { useCall } from '../../bridge/use-call.ts';

/** The site's own record. */
export function useSite(siteUid: string) {
  return useCall('sites.get', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
}
