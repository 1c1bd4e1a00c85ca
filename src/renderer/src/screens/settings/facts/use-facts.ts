import { useCall } from '../../../bridge/use-call.ts';

/** A site's facts and the jobs that prove its work. Whatever changes them here reads them again. */
export function useFacts(siteUid: string) {
  return useCall('site.factsAndProof', { siteUid });
}
