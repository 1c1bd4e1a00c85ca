/*
 * Shows the pitch of a prospect: a button that opens it as HTML, a second for the PDF when a path
 * for one is known, and the time it was written. Both buttons go through one act, so while either
 * is opening both are disabled. The format pressed last decides which label changes.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { openExport } from '../../../acts/open-export.ts';
import { useAct } from '../../../acts/use-act.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import styles from './prospect-detail.module.css';

type Format = 'html' | 'pdf';

/** Opens the newest pitch with the computer's own programs. */
export function PitchOpenButtons({ prospect }: { prospect: ProspectSummary }) {
  const { site, latestPitchExportId: exportId, latestPitchPdfPath, latestPitchAt } = prospect;
  const { run, isBusy } = useAct('Could not open the pitch.');
  const [pressed, setPressed] = useState<Format>('html');
  // Comes after the hooks, since React needs them called in the same order on each render, with or
  // without a pitch.
  if (!exportId) return <NullValue reason="No pitch written yet; a teardown writes one" />;

  const open = (format: Format) => {
    setPressed(format);
    void run(() => openExport({ siteUid: site.site_uid, exportId, format }));
  };
  // isBusy is true for both buttons, so pressed tells which of them may read Opening….
  const words = (format: Format, label: string) => (isBusy && pressed === format ? 'Opening…' : label);
  return (
    <span className={styles.pitch}>
      <Button size="small" icon={FileText} disabled={isBusy} onClick={() => open('html')}>
        {words('html', 'Open pitch')}
      </Button>
      {latestPitchPdfPath && (
        <Button size="small" disabled={isBusy} onClick={() => open('pdf')}>
          {words('pdf', 'Open PDF')}
        </Button>
      )}
      {latestPitchAt && <span className="small muted">Written {formatTimestamp(latestPitchAt)}</span>}
    </span>
  );
}
