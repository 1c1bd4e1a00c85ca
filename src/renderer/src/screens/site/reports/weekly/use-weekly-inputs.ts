import type { BridgeResult } from '#bridge/bridge-types.ts';
import { addDays } from '#shared/calendar-day.ts';
import { aligned, type WeeklyInputs, weeklySearch } from '#shared/reports/weekly/weekly-inputs.ts';
import { type CallAnswer, useCall } from '../../../../bridge/use-call.ts';

const WEEK = { days: 7, limit: 3 } as const;

/** Two weeks of a site as they are saved: null until all of it is there, and about the same days and properties. */
export function useWeeklyInputs(siteUid: string, site: CallAnswer<BridgeResult<'sites.get'>>) {
  const changes = { siteUid, invalidateDomains: ['sites', 'timeline', 'runs'] } as const;
  const releases = useCall('releases.list', { siteUid }, changes);
  const investigation = useCall('site.investigation', { siteUid, days: 7 }, changes);
  const search = site.data && investigation.data && weeklySearch(site.data, investigation.data);

  // The searches say which week it is. Without them, it is the latest that Analytics has.
  const endDate = search?.current?.endDate;
  const latest = { siteUid, ...WEEK, ...(endDate && { endDate }) };
  const traffic = useCall('site.organicTraffic', latest, { ...changes, enabled: search !== undefined });
  const dayBefore = traffic.data && addDays(traffic.data.startDate, -1);
  const before = { siteUid, ...WEEK, ...(dayBefore && { endDate: dayBefore }) };
  const earlier = useCall('site.organicTraffic', before, { ...changes, enabled: dayBefore !== undefined });

  const reads = [site, releases, investigation, traffic, earlier];
  const isOfAnotherLink = investigation.stale && Boolean(investigation.data?.property) && !search?.property;
  const hasFailed = reads.some(({ error }) => error) || isOfAnotherLink;
  const inputs: WeeklyInputs | null =
    !hasFailed && site.data && search && traffic.data && earlier.data && releases.data
      ? {
          site: site.data,
          search,
          traffic: traffic.data,
          earlier: earlier.data,
          events: {
            ...releases.data,
            // The owner's mark stays on a release when its freeze is over.
            releases: releases.data.releases.map((release) => ({
              ...release,
              freeze_active: release.frozen,
            })),
          },
          offline: reads.some(({ stale }) => stale),
        }
      : null;
  return {
    inputs: inputs && aligned(siteUid, inputs) ? inputs : null,
    loading: !hasFailed && reads.some(({ loading, stale, data }) => loading && !(stale && data)),
    retry: () => {
      for (const read of reads) read.reload();
    },
  };
}
