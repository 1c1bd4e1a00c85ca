import { Palette } from 'lucide-react';
import { useRef, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import type { LensProps } from '../lenses.ts';
import { useSite } from '../site-queries.ts';
import { useWorkspace } from '../workspace.ts';
import { AgencyBranding } from './branding/agency-branding.tsx';
import { WeeklyReport } from './weekly/weekly-report.tsx';

/** What a client is given of the site, and under whose name. */
export function ClientReportLens({ siteUid }: LensProps) {
  const { workflowFocus, focusNonce } = useWorkspace();
  const link = workflowFocus === 'agency-branding' ? focusNonce : undefined;
  // A link that comes later opens the editor too.
  return <Reports key={`${siteUid} ${link}`} siteUid={siteUid} opensBranding={link !== undefined} />;
}

function Reports({ siteUid, opensBranding }: LensProps & { opensBranding: boolean }) {
  const [isEditing, setEditing] = useState(opensBranding);
  const notices = useNotices();
  const site = useSite(siteUid).data;
  const branding = useCall('reports.getBranding', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
  const opener = useRef<HTMLButtonElement>(null);

  function close() {
    setEditing(false);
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
          close();
          notices.tell(notice);
        }}
      />
    );
  }
  return (
    <>
      <Button ref={opener} look="quiet" icon={Palette} onClick={() => setEditing(true)}>
        White-label branding
      </Button>
      <WeeklyReport siteUid={siteUid} savedBranding={branding} />
      <p className="muted">Monthly reports aren’t built yet. They will stand here too.</p>
    </>
  );
}
