import { useCall } from '../../../bridge/use-call.ts';

/** A site's enquiries and their counts, read once for all who show them. */
export function useLeadReceipts(siteUid: string) {
  return useCall('leads.list', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
}
