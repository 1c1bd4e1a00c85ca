import type { TimelineRange } from '#bridge/records/site-timeline.ts';
import { useCall } from '../../bridge/use-call.ts';

/** What several parts of the window show of a site. Each is read once for all of them. */

export function useSite(siteUid: string) {
  return useCall('sites.get', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
}

export function useTimeline(siteUid: string, range: TimelineRange) {
  return useCall(
    'site.timeline',
    { siteUid, range },
    { siteUid, invalidateDomains: ['timeline', 'runs', 'sites'] },
  );
}

export function useReleases(siteUid: string) {
  return useCall(
    'releases.list',
    { siteUid },
    { siteUid, invalidateDomains: ['timeline', 'runs', 'triage'] },
  );
}

export function useAlerts(siteUid: string) {
  return useCall(
    'alerts.list',
    // Every alert of a busy year, since the chart and its table show them all.
    { siteUid, state: 'all', limit: 1000 },
    { siteUid, invalidateDomains: ['triage', 'timeline'] },
  );
}

export function useOpportunities(siteUid: string) {
  return useCall(
    'site.opportunities',
    { siteUid },
    { siteUid, invalidateDomains: ['timeline', 'runs', 'triage', 'sites'] },
  );
}
