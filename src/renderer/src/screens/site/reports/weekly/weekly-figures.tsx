/*
 * Decides whether a site's weekly report can be shown, and builds it when it can. The checks run
 * in order: first the figures, then the branding's arrival, its match with the site and its
 * soundness, and each one that fails returns its own message. Past them, weeklyReport makes the
 * report that the preview shows, with links to the timeline and the investigation below it.
 */
import { ArrowUpRight } from 'lucide-react';
import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { weeklyReport } from '#shared/reports/weekly/weekly-report.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import { RetryBanner } from '../retry-banner.tsx';
import { useWeeklyInputs } from './use-weekly-inputs.ts';
import styles from './weekly.module.css';
import { WeeklyPreview } from './weekly-preview.tsx';

interface WeeklyFiguresProps {
  siteUid: string;
  site: CallAnswer<BridgeResult<'sites.get'>>;
  branding: CallAnswer<BridgeResult<'reports.getBranding'>>;
}

/** This week's report, made from what is saved, or what stands in its way. */
export function WeeklyFigures({ siteUid, site, branding }: WeeklyFiguresProps) {
  // Kept here and not in the preview, because weeklyReport needs it and the preview starts afresh
  // when its key changes.
  const [paths, setPaths] = useState(false);
  const openTarget = useOpenTarget();
  const { inputs, loading, retry } = useWeeklyInputs(siteUid, site);
  const identity = branding.data;

  if (!inputs) {
    if (loading) return <p role="status">Preparing the weekly report…</p>;
    return (
      <RetryBanner retry="Try again" onRetry={retry}>
        Could not match the saved site data for both weeks. Reconnect and try again.
      </RetryBanner>
    );
  }
  // With neither data nor an error the branding is still on its way, so this comes before the
  // banner that offers a retry.
  if (!identity && !branding.error) return <p role="status">Checking report branding…</p>;
  // Data that comes with an error, or that belongs to another site, is refused too: the report
  // would otherwise carry an identity that isn't confirmed for this client.
  if (!identity || branding.error || identity.siteUid !== siteUid) {
    return (
      <RetryBanner retry="Retry branding" onRetry={branding.reload}>
        Could not confirm this site’s saved branding. If you just updated, restart the local service and try
        again.
      </RetryBanner>
    );
  }
  if (identity.needsRepair) {
    return (
      <Banner tone="warn">
        The saved branding is invalid. Open White-label branding to replace it before sharing this report.
      </Banner>
    );
  }
  // Stale branding marks the report as offline even when the figures themselves are fresh.
  const report = weeklyReport({ ...inputs, offline: inputs.offline || branding.stale }, paths);
  // With several frozen releases the button leads to the first in the list.
  const frozen = inputs.events.releases.find((release) => release.freeze_active);
  const open = (lens: 'timeline' | 'investigation', focus: string) =>
    openTarget?.({ view: 'site', siteUid, lens, focus });
  // The preview's key joins the week's end and the branding's revision. When either changes, the
  // preview is mounted anew, so its message about an earlier copy or download doesn't stand beside
  // a different report.
  return (
    <>
      <WeeklyPreview
        key={`${report.end} ${identity.revision}`}
        report={report}
        branding={identity.branding}
        paths={paths}
        setPaths={setPaths}
      />
      {openTarget && (frozen || inputs.search.current) && (
        <div className={styles.acts}>
          {frozen && (
            <Button
              icon={ArrowUpRight}
              data-offline-ok=""
              onClick={() => open('timeline', inboxFocus.release(frozen.id))}
            >
              Review frozen release
            </Button>
          )}
          {inputs.search.current && (
            <Button data-offline-ok="" onClick={() => open('investigation', inboxFocus.investigationWeek)}>
              Investigate this week
            </Button>
          )}
        </div>
      )}
    </>
  );
}
