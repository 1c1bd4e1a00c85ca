/*
 * Sets out the newest exports of a site as a table, at most five, cut from the front of a list
 * that has to arrive newest first. Each row hands its HTML and its PDF to RecordedFile, which
 * decides whether there is something to open. Only an HTML file known to be gone brings an offer
 * to export again; where that is unknown, none is made.
 */
import { RefreshCw } from 'lucide-react';
import type { ReportExportItem } from '#bridge/calls/report-calls.ts';
import { monthInWords } from '#shared/month-in-words.ts';
import { formatTimestamp } from '../../../../../components/format/dates.ts';
import { Button } from '../../../../../components/pieces/button.tsx';
import { Section } from '../../../../../components/pieces/section.tsx';
import styles from './exports.module.css';
import { RecordedFile } from './recorded-file.tsx';

interface ReportExportsListProps {
  /** Newest first */
  exports: readonly ReportExportItem[];
  siteUid: string;
  /** The computer's own when absent */
  timeZone: string | undefined;
  /**
   * Hears the month of the row's own export, whichever month is picked on the desk.
   */
  onExportAgain: (month: string) => void;
  isBusy: boolean;
}

const SHOWN = 5;

/** The last exports, with where their files are. One that has gone never shows as there. */
export function ReportExportsList({ exports, siteUid, timeZone, ...again }: ReportExportsListProps) {
  // MonthlyReport passes an empty list while the exports are loading or could not be read, so the
  // heading stays away then too.
  if (exports.length === 0) return null;
  return (
    <Section level={3} aria-label="Earlier report exports" title="Earlier Exports">
      <table className={styles.exports} aria-label="Earlier report exports">
        <thead>
          <tr>
            <th>Made</th>
            <th>Report</th>
            <th>HTML file</th>
            <th>PDF</th>
          </tr>
        </thead>
        <tbody>
          {exports.slice(0, SHOWN).map((report) => {
            const made = formatTimestamp(report.created_at, timeZone ? { timeZone } : {});
            // A title that is null, empty or only spaces becomes "Report".
            const title = report.title?.trim() || 'Report';
            // Titles can repeat from row to row, so the time is added to tell the buttons of
            // different rows apart when they are read aloud.
            const name = `“${title}”, made ${made}`;
            const file = { siteUid, exportId: report.id, exportName: name };
            return (
              <tr key={report.id}>
                <td className={styles.made}>{made}</td>
                <td className={styles.report}>
                  <b>{title}</b>
                  {report.html_path && report.html_exists === false && (
                    <ExportAgain month={report.month ?? null} name={name} {...again} />
                  )}
                </td>
                <td className={styles.file} data-head="HTML file">
                  <RecordedFile {...file} format="html" path={report.html_path} exists={report.html_exists} />
                </td>
                <td className={styles.file} data-head="PDF">
                  <RecordedFile {...file} format="pdf" path={report.pdf_path} exists={report.pdf_exists} />
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </Section>
  );
}

interface ExportAgainProps extends Pick<ReportExportsListProps, 'onExportAgain' | 'isBusy'> {
  /** Null for a report that covers no calendar month */
  month: string | null;
  /**
   * Title and time of the row, used only in the button's label for screen readers.
   */
  name: string;
}

function ExportAgain({ month, name, onExportAgain, isBusy }: ExportAgainProps) {
  // Without a month there is nothing to hand to onExportAgain, so a hint stands where the button
  // would be.
  if (month === null) return <p className="muted">Export it again with the buttons above.</p>;
  const label = `Export ${monthInWords(month)} again`;
  return (
    <Button
      size="small"
      icon={RefreshCw}
      aria-label={`${label}, to replace the missing file of ${name}`}
      disabled={isBusy}
      onClick={() => onExportAgain(month)}
    >
      {label}
    </Button>
  );
}
