/*
 * Gives back a function that starts the HTML export of one site, waits for its job and puts the
 * file on the report desk. Whatever goes wrong is thrown, so it has to be called inside an act
 * that deals with errors.
 */
import { invoke } from '../../../../../bridge/invoke.ts';
import { followJob } from '../../../../../jobs/follow-job.ts';
import { jobString } from '../../../../../jobs/job-result.ts';
import { jobProblem } from '../../../../../jobs/job-words.ts';
import type { HtmlExport } from '../report-desk.ts';
import { type SavedBranding, savedBrand } from '../saved-brand.ts';
import { useReportDesk } from '../use-report-desk.ts';

/** Has a month's report written into a new file, and follows that to its end. */
export function useHtmlExport(siteUid: string, branding: SavedBranding) {
  const { change } = useReportDesk();
  return async (month: string): Promise<HtmlExport> => {
    if (!branding.data || !savedBrand(siteUid, branding)) {
      throw new Error('Check the saved branding before exporting.');
    }
    const { revision } = branding.data;
    // The check was of an earlier file, so it is dropped before the job starts and stays dropped
    // if the job fails.
    change({ publishCheck: null });
    const started = await invoke('reports.export', { siteUid, format: 'html', month });
    const job = await followJob(started.job.id);
    const problem = jobProblem(job);
    const exportId = jobString(job, 'exportId');
    const htmlPath = jobString(job, 'htmlPath');
    // A job that reports no problem must still name both its id and its file.
    if (problem || !exportId || !htmlPath) {
      throw new Error(problem ?? 'The report export finished without a file.');
    }
    const sha256 = jobString(job, 'htmlSha256');
    const lastExport = { exportId, htmlPath, pdfPath: null, month, revision, sha256 };
    change({ lastExport });
    return lastExport;
  };
}
