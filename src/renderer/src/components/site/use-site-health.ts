import { useCall } from '../../bridge/use-call.ts';

/** A site's health, read once for all who show some of it. Without a site, nothing is read. */
export function useSiteHealth(siteUid: string | null) {
  const health = useCall('sites.health', siteUid === null ? {} : { siteUid }, {
    enabled: siteUid !== null,
    invalidateDomains: ['runs', 'sites', 'triage', 'timeline'],
    siteUid,
  });
  return { site: health.data?.sites.find((each) => each.siteUid === siteUid), error: health.error };
}
