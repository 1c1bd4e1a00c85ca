/*
 * Prints a saved report page to PDF through a browser, saves the PDF in the same folder and notes
 * its path on the export. If reading, printing, saving or recording fails, the reason is returned
 * instead of thrown, so a caller must look at `pdfPath` to know whether there is a PDF.
 */
import { readFileSync } from 'node:fs';
import { join, parse } from 'node:path';
import { BrowserMissingError } from '#engine/browser/find-browser.ts';
import { createWindowPdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import { saveNewFile } from '#engine/storage/save-new-file.ts';
import { setReportExportPdf } from '#engine/storage/workspace/report-exports.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { ReportExportResult } from '#shared/daemon-registry/outputs/report-exports.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { CRAWL_BROWSER_DIRNAME } from '../../crawl/page-renderer.ts';
import type { Stored } from '../../service-context.ts';

/**
 * Either the path and size are set and the reason is null, or the reason is set and both others
 * are null.
 */
export type PrintedReport = Pick<ReportExportResult, 'pdfPath' | 'pdfBytes' | 'pdfFallbackReason'>;

const NO_BROWSER =
  'A PDF is printed with Chromium, Google Chrome or Microsoft Edge, and none of them was found on this computer.';

/** Prints an export beside its page, which is there whatever becomes of the PDF. */
export async function printReport(
  { stores }: Stored,
  exportId: string,
  htmlPath: string,
): Promise<PrintedReport> {
  const { workspace, layout } = stores;
  const browser = { name: `${PRODUCT_NAME} reports`, folder: join(layout.root, CRAWL_BROWSER_DIRNAME) };
  try {
    const pdf = await createWindowPdfPrinter(browser).print(readFileSync(htmlPath, 'utf8'));
    const { dir, name } = parse(htmlPath);
    // A page "north.html" asks for "north.pdf". The path is recorded only once the file is saved,
    // so no export points to a PDF that was never written.
    const pdfPath = saveNewFile(dir, `${name}.pdf`, pdf);
    setReportExportPdf(workspace, exportId, pdfPath, isoUtcNow());
    return { pdfPath, pdfBytes: pdf.length, pdfFallbackReason: null };
  } catch (error) {
    const pdfFallbackReason = error instanceof BrowserMissingError ? NO_BROWSER : plainErrorMessage(error);
    return { pdfPath: null, pdfBytes: null, pdfFallbackReason };
  }
}
