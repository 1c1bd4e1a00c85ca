import { useCall } from '../../../bridge/use-call.ts';

/** A site's facts and the jobs that prove its work, read once for all who show them. */
export function useFacts(siteUid: string) {
  return useCall('site.factsAndProof', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
}
