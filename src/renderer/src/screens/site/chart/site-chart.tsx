import { pacificDateOf } from '#shared/pacific-date.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { useAlerts, useReleases, useSite, useTimeline } from '../../../components/site/site-queries.ts';
import { FlightRecorderChart } from '../../../components/timeline/flight-recorder-chart.tsx';
import { useWorkspace } from '../workspace.ts';
import { chartEmptyReason } from './chart-empty-reason.ts';

interface SiteChartProps {
  siteUid: string;
  /** Whether it is on screen */
  active: boolean;
}

const NOTHING: [] = [];

/** The site's days, with its releases, alerts, notes and holidays. */
export function SiteChart({ siteUid, active }: SiteChartProps) {
  const { kept, keep, onOpenSiteSettings } = useWorkspace();
  const { range } = kept;
  const { data: site } = useSite(siteUid);
  const { data: timeline, error, loading } = useTimeline(siteUid, range);
  const { data: releases } = useReleases(siteUid);
  const { data: alerts } = useAlerts(siteUid);
  const finalDataDate = timeline?.reconciliation.observedThrough ?? null;
  const isRead = !(loading && !timeline);
  const place = useUsualHeight('site chart', 0, isRead && active);
  return (
    <div {...place}>
      <FlightRecorderChart
        series={timeline?.dailySeries ?? NOTHING}
        filterScope={timeline?.filterScope}
        {...(timeline && { whose: timeline })}
        active={active}
        segmentClassification={timeline?.segmentClassification}
        releases={releases?.releases ?? NOTHING}
        contentPins={timeline?.contentPins ?? NOTHING}
        annotations={timeline?.annotations}
        holidays={timeline?.holidays}
        holidayCoverage={timeline?.holidayCoverage}
        alertEvents={alerts?.events}
        range={range}
        onRangeChange={(next) => keep({ range: next })}
        finalDataDate={finalDataDate}
        asOfDate={pacificDateOf(new Date())}
        emptyTitle={error ? 'The chart could not be loaded' : null}
        emptyReason={chartEmptyReason({ finalDataDate, error }, site)}
        emptyAction={
          site?.gsc_property === null && (
            <Button size="small" onClick={onOpenSiteSettings}>
              Link Search Console
            </Button>
          )
        }
        loading={!isRead}
      />
    </div>
  );
}
