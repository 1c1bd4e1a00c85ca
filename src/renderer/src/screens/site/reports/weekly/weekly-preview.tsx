/*
 * Shows the weekly sheet with buttons to copy its summary or download it as HTML. Both take the
 * same report and branding as the sheet, and both end in a message on the shared status line. The
 * checkbox for page paths reports to the parent, which makes the report again.
 */
import { Copy, Download } from 'lucide-react';
import { useState } from 'react';
import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';
import { weeklySummary } from '#shared/reports/weekly/weekly-document.ts';
import type { WeeklyReport } from '#shared/reports/weekly/weekly-report.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { saveLocal } from './save-local.ts';
import styles from './weekly.module.css';
import { WeeklySheet } from './weekly-sheet.tsx';

interface WeeklyPreviewProps {
  report: WeeklyReport;
  branding: WhiteLabelConfig;
  paths: boolean;
  setPaths: (paths: boolean) => void;
}

/** The report with the two ways to hand it on. */
export function WeeklyPreview({ report, branding, paths, setPaths }: WeeklyPreviewProps) {
  // Empty until something has been tried; the status line then shows its standing text.
  const [feedback, setFeedback] = useState('');

  async function copy() {
    try {
      // The await keeps a refused clipboard write inside the try, so success is told after the
      // text has been written.
      await navigator.clipboard.writeText(weeklySummary(report, branding));
      setFeedback('Summary copied.');
    } catch {
      setFeedback('The clipboard is unavailable. Save the HTML report instead.');
    }
  }
  function save() {
    try {
      // It returns once the link has been clicked. Reaching the next line means that nothing
      // threw, not that the file is already on the disk.
      saveLocal(report, branding);
      setFeedback('Open the downloaded HTML file in a browser to print or save a PDF.');
    } catch {
      setFeedback('Could not start the download. Try copying the summary.');
    }
  }
  return (
    <>
      <div className={styles.acts}>
        <Checkbox label="Include page paths" checked={paths} onChange={setPaths} data-offline-ok="" />
        <Button icon={Copy} onClick={copy} data-offline-ok="">
          Copy summary
        </Button>
        <Button look="primary" icon={Download} onClick={save} data-offline-ok="">
          Save weekly HTML
        </Button>
        <p role="status" className="muted">
          {feedback || 'The file contains only this preview. Nothing is uploaded.'}
        </p>
      </div>
      <div className={styles.desk}>
        <WeeklySheet report={report} branding={branding} />
      </div>
    </>
  );
}
