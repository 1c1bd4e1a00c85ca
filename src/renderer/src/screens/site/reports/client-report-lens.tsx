/*
 * Switches a site's report screen between the monthly report, the weekly one and the branding
 * editor. The branding call is made once here and handed down, so the editor and both reports work
 * from the same answer. The editor takes the place of the whole screen while it is open, so the
 * reports are mounted anew when it closes. A focus asked for by the workspace can pick the weekly
 * report or open the editor.
 */
import { Palette } from 'lucide-react';
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Choice } from '../../../components/pieces/choice.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { useSite } from '../../../components/site/site-queries.ts';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';
import { AgencyBranding } from './branding/agency-branding.tsx';
import styles from './client-report-lens.module.css';
import { MonthlyReport } from './monthly/monthly-report.tsx';
import { savedBrand } from './monthly/saved-brand.ts';
import { useReportAct } from './monthly/use-report-act.ts';
import { useReportDesk } from './monthly/use-report-desk.ts';
import { WeeklyReport } from './weekly/weekly-report.tsx';

type ReportType = 'monthly' | 'weekly';

/** What a client is given of the site, and under whose name. */
export function ClientReportLens({ siteUid }: LensProps) {
  // The nonce is among the dependencies of the effect below, so that asking for the same focus
  // twice acts twice, though workflowFocus has not changed.
  const { workflowFocus, focusNonce } = useWorkspace();
  const [type, setType] = useState<ReportType>('monthly');
  const [isEditing, setEditing] = useState(false);
  const { change } = useReportDesk();
  // The lens runs no act itself. It reads isBusy to lock both report types and the way into the
  // branding while one is under way.
  const { isBusy } = useReportAct(siteUid);
  const notices = useNotices();
  const site = useSite(siteUid).data;
  const branding = useCall('reports.getBranding', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
  const opener = useRef<HTMLButtonElement>(null);

  // "weekly-report" also closes an open editor. "agency-branding" leaves the type alone, so
  // closing the editor leads back to the report that was chosen before. Any other focus changes
  // nothing.
  const showAsked = useEffectEvent(() => {
    if (workflowFocus === 'weekly-report') setType('weekly');
    if (workflowFocus === 'weekly-report' || workflowFocus === 'agency-branding') {
      setEditing(workflowFocus === 'agency-branding');
    }
  });
  // Before it is painted, so that no other report flashes up.
  useLayoutEffect(() => showAsked(), [workflowFocus, focusNonce]);

  function close() {
    setEditing(false);
    // The button is not in the document while the editor is shown. Focus waits for the next frame,
    // when the tools should be rendered again, and is let go if the button is still not there.
    requestAnimationFrame(() => opener.current?.focus());
  }
  if (isEditing) {
    return (
      <AgencyBranding
        saved={branding}
        siteUid={siteUid}
        domain={site?.domain}
        onClose={close}
        onSaved={(notice) => {
          // What was exported carries the identity of before.
          change({ lastExport: null, publishCheck: null });
          close();
          notices.tell(notice);
        }}
      />
    );
  }
  const brand = savedBrand(siteUid, branding);
  const source = branding.data?.mode === 'inherit' ? 'Agency default' : 'Custom';
  return (
    <>
      <div className={styles.tools}>
        <Choice<ReportType>
          label="Report type"
          size="large"
          data-offline-ok=""
          options={[
            { value: 'monthly', label: 'Monthly client report', disabled: isBusy },
            {
              value: 'weekly',
              label: 'Weekly intelligence',
              disabled: isBusy,
              ...(type === 'weekly' && { focus: 'weekly-report' }),
            },
          ]}
          value={type}
          onChange={setType}
        />
        {brand?.enabled && (
          <span className="muted clip" {...tip(brand.agencyName, brand.agencyName)}>
            {source} · <bdi>{brand.agencyName}</bdi>
          </span>
        )}
        <Button ref={opener} look="quiet" icon={Palette} disabled={isBusy} onClick={() => setEditing(true)}>
          White-label branding
        </Button>
      </div>
      {type === 'weekly' ? (
        <WeeklyReport siteUid={siteUid} savedBranding={branding} />
      ) : (
        <MonthlyReport siteUid={siteUid} branding={branding} />
      )}
    </>
  );
}
