import { useNotices } from '../../../../../acts/notices.ts';
import { invoke } from '../../../../../bridge/invoke.ts';
import { useHtmlExport } from '../exports/use-html-export.ts';
import type { HtmlExport } from '../report-desk.ts';
import { type SavedBranding, savedBrand } from '../saved-brand.ts';
import { useReportAct } from '../use-report-act.ts';
import { useReportDesk } from '../use-report-desk.ts';
import { useReportDigest } from '../use-report-preview.ts';

interface PublishingOptions {
  siteUid: string;
  /** Empty until it is known */
  month: string;
  branding: SavedBranding;
  /** The id of the chosen target, when reports of this site may go there */
  targetId: string | null;
}

/** Publishes the very file that was checked, to the place it was checked for, under the identity it was made with. */
export function usePublishing({ siteUid, month, branding, targetId }: PublishingOptions) {
  const { lastExport, publishCheck, change } = useReportDesk();
  const { run } = useReportAct(siteUid);
  const exportHtml = useHtmlExport(siteUid, branding);
  const notices = useNotices();
  const digest = useReportDigest(siteUid);
  // What was taken out of the report since, or put right, must not go out with an older file.
  const isFresh =
    lastExport?.month === month &&
    lastExport.revision === branding.data?.revision &&
    lastExport.sha256 === digest;
  const freshExport = isFresh ? lastExport : null;
  const canCheck =
    savedBrand(siteUid, branding) !== null && !branding.stale && month !== '' && targetId !== null;
  const isChecked =
    canCheck && publishCheck?.targetId === targetId && publishCheck.exportId === freshExport?.exportId;

  /** Somebody may have changed it elsewhere since the file was made. */
  async function requireSameBranding({ revision }: HtmlExport) {
    const saved = await invoke('reports.getBranding', { siteUid });
    if (saved.siteUid === siteUid && !saved.needsRepair && saved.revision === revision) return;
    change({ publishCheck: null, lastExport: null });
    branding.reload();
    throw new Error('The saved branding changed. Check the report again before publishing.');
  }

  const check = () =>
    run('check', async () => {
      if (!canCheck) return;
      change({ publishCheck: null });
      const file = freshExport ?? (await exportHtml(month));
      await requireSameBranding(file);
      const { exportId } = file;
      const answer = await invoke('reports.publish', { reportId: exportId, targetId, dryRun: true });
      if (!answer.dryRun || answer.reportId !== exportId || answer.targetId !== targetId) {
        throw new Error('Could not match the checked file and destination. Check the report again.');
      }
      const { detail, warnings } = answer;
      change({ publishCheck: { exportId, targetId, detail, warnings } });
    });
  const publish = () =>
    run('publish', async () => {
      if (!isChecked || !freshExport) return;
      await requireSameBranding(freshExport);
      const reportId = freshExport.exportId;
      const { publishedUrl, detail } = await invoke('reports.publish', { reportId, targetId, dryRun: false });
      change({ publishCheck: null });
      notices.tell(publishedUrl ? `Published as a private link: ${publishedUrl}` : detail);
    });
  return { freshExport, canCheck, checked: isChecked ? publishCheck : null, check, publish };
}
