import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { BridgeAnswer, BridgeRequest } from '#bridge/bridge-types.ts';
import type { PdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import { saveNewFile } from '#engine/storage/save-new-file.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { Daemon } from '../handlers/app-handlers.ts';
import { findRecordedExport } from './find-recorded-export.ts';

const EXPORTS_READ = 500;
const MAX_COPIES = 999;

/** Prints an exported report to a PDF beside its HTML file, as that was exported. */
export async function saveReportPdf(
  daemon: Pick<Daemon, 'call'>,
  printer: PdfPrinter | null,
  { siteUid, exportId }: BridgeRequest<'reports.savePdf'>,
): Promise<BridgeAnswer<'reports.savePdf'>> {
  if (!printer) {
    throw new AppError(
      'provider_unavailable',
      'Saving a PDF needs the Drumel app window. Open the HTML file in a browser and print it to PDF on A4 instead.',
    );
  }
  const report = await findRecordedExport(daemon, siteUid, exportId, EXPORTS_READ);
  if (!report) throw notFound('That report export was not found for this site.');
  if (!report.html_path) throw notFound('That export has no HTML file.');
  const html = await readFile(report.html_path).catch(() => {
    throw notFound('The exported HTML file is no longer on this computer.');
  });
  if (report.html_sha256 && createHash('sha256').update(html).digest('hex') !== report.html_sha256) {
    throw new AppError(
      'conflict',
      'The HTML file has changed since it was exported, so it was not printed. Export the report again.',
    );
  }
  const pdf = await printer.print(html.toString());
  const pdfPath = saveBeside(report.html_path, pdf);
  const saved = { pdfPath, bytes: pdf.length };
  try {
    await daemon.call('reports.recordPdf', { siteUid, exportId, pdfPath });
    return { ...saved, recorded: true, note: null };
  } catch (error) {
    const note = `The PDF was saved, but Drumel could not note it against the export, so the exports list will not show it: ${plainErrorMessage(error)}`;
    return { ...saved, recorded: false, note };
  }
}

function notFound(what: string): AppError {
  return new AppError('not_found', `${what} Export the report again.`);
}

/** Under the first free name: no file is ever replaced, also when two PDFs are saved at once. */
function saveBeside(htmlPath: string, pdf: Buffer): string {
  const stem = basename(htmlPath).replace(/\.html?$/i, '');
  try {
    return saveNewFile(dirname(htmlPath), `${stem}.pdf`, pdf, MAX_COPIES);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      throw new AppError('storage_unavailable', `The PDF could not be saved: ${plainErrorMessage(error)}`);
    }
    throw new AppError(
      'conflict',
      `There are already ${MAX_COPIES} PDFs of this report in its folder. Move some and try again.`,
    );
  }
}
