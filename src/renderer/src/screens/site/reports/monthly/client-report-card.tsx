/*
 * Offers the month field and three ways to export: HTML, PDF, and the month for every client. Each
 * runs as a named act of the site, and the name decides which button shows words of progress while
 * isBusy locks them all. The HTML and PDF ways share one HTML export, which puts its file on the
 * report desk, and the banner reads it from there.
 */
import { monthInWords } from '#shared/month-in-words.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { nullText } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { exportMonth } from './exports/export-month.ts';
import { useHtmlExport } from './exports/use-html-export.ts';
import { MonthField } from './month-field.tsx';
import styles from './monthly.module.css';
import { type SavedBranding, savedBrand } from './saved-brand.ts';
import { useReportAct } from './use-report-act.ts';
import { useReportDesk } from './use-report-desk.ts';

interface ClientReportCardProps {
  siteUid: string;
  /** Empty until it is known */
  month: string;
  /** Whether the month's report can be seen already */
  isRead: boolean;
  branding: SavedBranding;
  /**
   * A wish rather than a change: the parent may first ask about an unsaved note, and month stays
   * as it is when the answer is no.
   */
  onPickMonth: (month: string) => void;
}

/** Which month, and the ways to hand its report on. */
export function ClientReportCard({ siteUid, month, isRead, branding, onPickMonth }: ClientReportCardProps) {
  const { lastExport, change } = useReportDesk();
  const { run, running, isBusy } = useReportAct(siteUid);
  const exportHtml = useHtmlExport(siteUid, branding);
  const notices = useNotices();
  // Holds for the two exports of this site, which need a preview that has been read and a usable
  // brand. The export for every client needs only a month and no act under way.
  const mayExport = !isBusy && isRead && savedBrand(siteUid, branding) !== null;

  const saveHtml = () =>
    run('export', async () => {
      const { htmlPath } = await exportHtml(month);
      notices.tell(`Report saved as HTML: ${htmlPath}`);
    });
  const savePdf = () =>
    run('pdf', async () => {
      // Always of a new file, so that the two say the same.
      const file = await exportHtml(month);
      const { exportId } = file;
      // The PDF is asked for by the id of the export just made. If this fails, that HTML export
      // stays on the desk with a null pdfPath, so the banner still shows where it is.
      const { pdfPath, note } = await invoke('reports.savePdf', { siteUid, exportId });
      // Replaces the entry that exportHtml has just made, now with the PDF's path beside the same
      // HTML file.
      change({ lastExport: { ...file, pdfPath } });
      // A note takes the place of the success message, and the path can then be read in the
      // banner.
      if (note) notices.tell(note, { tone: 'warn' });
      else notices.tell(`Report saved as PDF: ${pdfPath}`);
    });
  const saveForEveryClient = () =>
    run('batch', async () => {
      // The callback is called once the job has been started and before it is followed, so nothing
      // is announced if the start itself fails.
      const monthExport = await exportMonth(month, () =>
        notices.tell(`Exporting ${monthInWords(month)} for every client…`, { tone: 'data' }),
      );
      // MonthlyReport shows this result in the margin. A run that fails throws before this line
      // and leaves the result of an earlier run standing.
      change({ monthExport });
      const { exported, skipped, folder } = monthExport;
      const counts = `${nullText(exported)} exported, ${nullText(skipped)} skipped`;
      notices.tell(`${monthInWords(month)}: ${counts}. Folder: ${folder}`);
    });
  return (
    <section className={styles.card} aria-label="Client report">
      <div className={styles.make}>
        <div>
          <h2 className="head">Client report</h2>
          <p className="muted small">
            Leads with enquiries and the work they turned into. One self-contained file that prints on A4 and
            reads on a phone.
          </p>
        </div>
        <div className={styles.acts}>
          <MonthField month={month} disabled={isBusy} onPick={onPickMonth} />
          <Button disabled={!mayExport} onClick={saveHtml}>
            {running === 'export' ? 'Exporting…' : 'Export HTML'}
          </Button>
          <Button look="primary" disabled={!mayExport} onClick={savePdf}>
            {running === 'pdf' ? 'Saving…' : 'Save as PDF'}
          </Button>
          <Button look="quiet" disabled={isBusy || !month} onClick={saveForEveryClient}>
            {running === 'batch' ? 'Exporting…' : 'Export this month for every client'}
          </Button>
        </div>
      </div>
      {lastExport && (
        <Banner tone="pass" className="mono">
          <span className={styles.path}>HTML: {lastExport.htmlPath}</span>
          {lastExport.pdfPath && (
            <>
              {' · '}
              <span className={styles.path}>PDF: {lastExport.pdfPath}</span>
            </>
          )}
        </Banner>
      )}
    </section>
  );
}
