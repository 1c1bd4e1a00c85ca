import { AppError } from '#shared/errors/app-error.ts';
import type { BrowserSettings } from '../browser/browser-settings.ts';
import { type PdfOptions, printPdf } from '../browser/print-pdf.ts';

export interface PdfPrinter {
  /** Takes a whole HTML document, and gives the bytes of a PDF. */
  print(html: string): Promise<Buffer>;
}

const TIMEOUT_MS = 60_000;

/** In inches: about 16, 18 and 14 millimetres. */
const REPORT_PDF_MARGINS = { top: 0.63, bottom: 0.71, left: 0.55, right: 0.55 };

const TEMPLATE_STYLE = `box-sizing: border-box; width: 100%; padding: 0 ${REPORT_PDF_MARGINS.left}in; color: #4b5563;
  font: 8px system-ui, -apple-system, 'Segoe UI', Roboto, Arial, sans-serif`;
const REPORT_PDF_HEADER = `<div style="${TEMPLATE_STYLE}"><span class="title"></span></div>`;
const REPORT_PDF_FOOTER = `<div style="${TEMPLATE_STYLE}; text-align: right">
  Page <span class="pageNumber"></span> of <span class="totalPages"></span></div>`;

export const REPORT_PDF_OPTIONS: PdfOptions = {
  // A4
  paper: { width: 210 / 25.4, height: 297 / 25.4 },
  margins: REPORT_PDF_MARGINS,
  header: REPORT_PDF_HEADER,
  footer: REPORT_PDF_FOOTER,
};

/** Prints reports with the browser that shows the application's windows. */
export function createWindowPdfPrinter(shell: BrowserSettings, timeoutMs = TIMEOUT_MS): PdfPrinter {
  return {
    async print(html) {
      const signal = AbortSignal.timeout(timeoutMs);
      const pdf = await printPdf(shell, html, { ...REPORT_PDF_OPTIONS, signal }).catch((error) => {
        throw error === signal.reason ? tooLate(timeoutMs) : error;
      });
      if (pdf.length > 0) return pdf;
      throw new AppError(
        'internal',
        'The PDF came out empty. Try again, or open the HTML file in a browser and print it to PDF.',
      );
    },
  };
}

function tooLate(timeoutMs: number): AppError {
  const time = timeoutMs < 500 ? `${timeoutMs} milliseconds` : `${Math.round(timeoutMs / 1000)} seconds`;
  return new AppError(
    'timeout',
    `The PDF was not ready within ${time}. Try again, or open the HTML file in a browser and print it to PDF on A4.`,
  );
}
