/*
 * Lays out the monthly report, with the export card on top, the earlier exports, note and private
 * link in the margin, and the preview beside them. The picked month, the unsaved note and the last
 * results live on the report desk, which the children read and change as well. This component
 * settles which month the card, the note and the private link are given. The loaded preview also
 * supplies the saved note and the time zone for the margin.
 */
import { monthInWords } from '#shared/month-in-words.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { UnreadBanner } from '../../../../components/pieces/unread-banner.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { useUsualHeight } from '../../../../components/pieces/use-usual-height.ts';
import { RetryBanner } from '../retry-banner.tsx';
import { ClientReportCard } from './client-report-card.tsx';
import { MonthExportResult } from './exports/month-export-result.tsx';
import { ReportExportsList } from './exports/report-exports-list.tsx';
import { useHtmlExport } from './exports/use-html-export.ts';
import styles from './monthly.module.css';
import { PrivateLink } from './publishing/private-link.tsx';
import { ReportNote } from './report-note.tsx';
import { ReportSummary } from './report-summary.tsx';
import { type SavedBranding, savedBrand } from './saved-brand.ts';
import { useReportAct } from './use-report-act.ts';
import { useReportDesk } from './use-report-desk.ts';
import { useReportPreview } from './use-report-preview.ts';

interface MonthlyReportProps {
  siteUid: string;
  branding: SavedBranding;
}

/** A month's report for the client: what is done about it stands in the margin, and the sheet beside it. */
export function MonthlyReport({ siteUid, branding }: MonthlyReportProps) {
  const { month: chosen, note, monthExport, change } = useReportDesk();
  const { run, isBusy } = useReportAct(siteUid);
  const exportHtml = useHtmlExport(siteUid, branding);
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  // Once a note is saved, preview.show is given a copy of the report that carries it, so that
  // pickMonth compares with the text as it was last saved.
  const preview = useReportPreview(siteUid);
  // Data and an error can be there together. The list then keeps showing the data, and the error
  // banner appears only when there is none.
  const exports = useCall('reports.list', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
  // The last argument turns true once the call has answered, whether with data or with an error.
  const exportsPlace = useUsualHeight(
    'earlier exports',
    286,
    exports.data !== undefined || exports.error !== undefined,
  );
  const report = preview.data;
  // The desk's choice wins. With none, the month that came with the preview stands in: null and
  // "2026-10" give "2026-10". Until there is either, it is empty, which keeps the export for every
  // client disabled.
  const month = chosen ?? report?.noteMonth ?? '';
  // A missing brand does not say why it is missing. The retry banner therefore waits until loading
  // is over and gives way to the repair banner, so the two never show together.
  const brand = savedBrand(siteUid, branding);
  const needsRepair = branding.data?.needsRepair ?? false;

  async function pickMonth(picked: string) {
    // Only a note for the month on show counts, and only if it differs from the saved text. A
    // missing saved note counts as empty, so a text typed and then wiped again raises no question.
    // Before the report has loaded, any text that is not empty counts as unsaved.
    const isUnsaved = note?.month === month && note.text !== (report?.data.note ?? '');
    const mayGo =
      !isUnsaved ||
      (await confirm({
        tone: 'caution',
        title: 'Discard your unsaved note?',
        body: `Your note for ${monthInWords(month)} has not been saved.`,
        confirmLabel: 'Discard note',
        cancelLabel: 'Keep editing',
      }));
    // An emptied field arrives as "" and is stored as null, which brings back the preview's own
    // month. The note and the check belong to the month being left, so they go in the same change.
    // If the question is answered with no, the desk stays as it was.
    if (mayGo) change({ month: picked || null, note: null, publishCheck: null });
  }
  // Takes the month of the row, which hides the outer month here, and does not change the one
  // picked. The act has the same name as the card's HTML export, and the new file becomes the
  // desk's lastExport in the same way.
  const exportAgain = (month: string) =>
    run('export', async () => {
      const { htmlPath } = await exportHtml(month);
      notices.tell(`${monthInWords(month)} exported again as HTML: ${htmlPath}`);
    });
  return (
    <>
      {!brand && !branding.loading && !needsRepair && (
        <RetryBanner retry="Retry branding" onRetry={branding.reload}>
          Could not confirm this site’s branding. If you just updated, restart the local service and try
          again.
        </RetryBanner>
      )}
      {needsRepair && (
        <Banner tone="warn">
          The saved branding is invalid. Open White-label branding to replace it before exporting this report.
        </Banner>
      )}
      <ClientReportCard
        siteUid={siteUid}
        month={month}
        isRead={report !== undefined}
        branding={branding}
        onPickMonth={pickMonth}
      />
      <div className={styles.desk}>
        <div className={styles.margin}>
          {exports.error && !exports.data && (
            <UnreadBanner retry="Try again" onRetry={exports.reload}>
              Could not read the earlier exports: {inWords(exports.error)}
            </UnreadBanner>
          )}
          <div {...exportsPlace}>
            <ReportExportsList
              exports={exports.data?.exports ?? []}
              siteUid={siteUid}
              timeZone={
                report && report.data.timeZoneSource !== 'fallback_utc'
                  ? report.data.period.timeZone
                  : undefined
              }
              onExportAgain={exportAgain}
              isBusy={isBusy}
            />
          </div>
          {monthExport && <MonthExportResult {...monthExport} />}
          <ReportNote
            siteUid={siteUid}
            month={month}
            saved={report?.data.note}
            onSaved={(note) => report && preview.show({ ...report, data: { ...report.data, note } })}
          />
          <PrivateLink siteUid={siteUid} month={month} branding={branding} />
        </div>
        <div className={styles.preview}>
          {preview.error && (
            <UnreadBanner retry="Try again" onRetry={preview.reload}>
              {inWords(preview.error)}
            </UnreadBanner>
          )}
          {report && <ReportSummary data={report.data} brand={brand} />}
          {!report && !preview.error && (
            <p role="status" className={styles.building}>
              Building the report…
            </p>
          )}
        </div>
      </div>
      {dialog}
    </>
  );
}
