/*
 * Loads the branding that is to be edited and shows its form, or a banner with a retry until the
 * records fit. A site needs two records, its own and the agency's; without a site the one passed
 * in serves as both. The flag editsDefault picks the record and is also the form's key, so
 * switching remounts the form and each draft starts from its own saved record.
 */
import { RefreshCw } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { type CallAnswer, useCall } from '../../../../bridge/use-call.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { BrandingForm } from './branding-form.tsx';
import type { BrandingRecord } from './identity.ts';

interface AgencyBrandingProps {
  /** The branding of the site, or the agency's own without one. */
  saved: CallAnswer<BrandingRecord>;
  siteUid: string | null;
  domain?: string | undefined;
  onClose: () => void;
  onSaved: (notice: string) => void;
}

/** Whose name and colours the reports carry: the agency's for every site that follows it, or a site's own. */
export function AgencyBranding({ saved, siteUid, domain, onClose, onSaved }: AgencyBrandingProps) {
  // True from the start only without a site; otherwise the form's switch button flips it while
  // siteUid stays the same.
  const [editsDefault, setEditsDefault] = useState(siteUid === null);
  const ofAgency = useCall(
    'reports.getBranding',
    { siteUid: null },
    { enabled: siteUid !== null, invalidateDomains: ['sites'] },
  );
  const area = useRef<HTMLDivElement>(null);
  // Each of the two forms takes the focus when it comes.
  useEffect(() => area.current?.focus(), [editsDefault]);

  const agency = siteUid === null ? saved : ofAgency;
  const edited = editsDefault ? agency : saved;
  const reads = [saved, agency];
  const reload = () => {
    // Without a site both entries are the same object, and the Set has it reloaded once instead of
    // twice.
    for (const read of new Set(reads)) read.reload();
  };
  // A record counts only when it belongs to what is edited: while site 'a' is open, an answer for
  // 'b' keeps the banner up. The draft copies its record on mounting and would otherwise start
  // from the wrong one.
  const isReady =
    edited.data && edited.data.siteUid === (editsDefault ? null : siteUid) && agency.data?.siteUid === null;
  return (
    <div ref={area} tabIndex={-1} data-focus="agency-branding">
      {isReady && edited.data && agency.data ? (
        <BrandingForm
          key={String(editsDefault)}
          siteUid={siteUid}
          domain={domain}
          latest={edited.data}
          agency={agency.data}
          editsDefault={editsDefault}
          isUnavailable={reads.some(({ error, stale }) => error || stale)}
          onSwitch={() => setEditsDefault(!editsDefault)}
          onClose={onClose}
          onSaved={onSaved}
          onReload={reload}
        />
      ) : (
        <Banner
          tone="data"
          actions={
            <>
              <Button size="small" icon={RefreshCw} onClick={reload}>
                Retry branding
              </Button>
              <Button size="small" data-offline-ok="" onClick={onClose}>
                Close
              </Button>
            </>
          }
        >
          {reads.some(({ loading, stale }) => loading && !stale)
            ? 'Loading branding…'
            : 'Could not check saved branding. Reconnect to the local service or restart it after updating.'}
        </Banner>
      )}
    </div>
  );
}
