import type { BridgeAnswer, BridgeRequest } from '#bridge/bridge-types.ts';
import type { AppHandlerHost, Daemon } from '../handlers/app-handlers.ts';
import { findRecordedExport } from './find-recorded-export.ts';
import { recordedFileExists } from './recorded-file-exists.ts';

const EXPORT_LOOKBACK = 1000;

/** Opens a file that the service recorded for that export of that site, and no other. */
export async function openRecordedExport(
  daemon: Pick<Daemon, 'call'>,
  { openPath }: Pick<AppHandlerHost, 'openPath'>,
  { siteUid, exportId, format }: BridgeRequest<'reports.openExport'>,
): Promise<BridgeAnswer<'reports.openExport'>> {
  const refused = (message: string) => ({ opened: false, message });
  const report = await findRecordedExport(daemon, siteUid, exportId, EXPORT_LOOKBACK);
  if (!report) return refused('That export is not one Drumel recorded for this site, so it was not opened.');

  const path = format === 'pdf' ? report.pdf_path : report.html_path;
  if (!path) {
    return refused(
      format === 'pdf'
        ? 'No PDF has been saved for this export yet.'
        : 'This export has no web page file recorded.',
    );
  }
  const exists = recordedFileExists(path);
  if (exists === null) return refused('The recorded file location is not a full path, so it was not opened.');
  if (!exists) {
    return refused('The file is no longer where Drumel saved it. Export it again to make a new copy.');
  }
  // The records can come with somebody else's backup, and to open a program is to run it.
  if (!/\.(?:html|pdf)$/i.test(path)) {
    return refused('The recorded file is neither a web page nor a PDF, so it was not opened.');
  }
  const problem = await openPath(path);
  return problem ? refused(`The file could not be opened: ${problem}`) : { opened: true, message: null };
}
