import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';
import { weeklyHtml } from '#shared/reports/weekly/weekly-document.ts';
import type { WeeklyReport } from '#shared/reports/weekly/weekly-report.ts';

/** The browser reads the file after the click, and doesn't say when it is done. */
const READING_MS = 30_000;

/** Downloads the report as a file. Nothing leaves the computer. */
export function saveLocal(report: WeeklyReport, branding: WhiteLabelConfig): void {
  const file = new Blob([weeklyHtml(report, branding)], { type: 'text/html;charset=utf-8' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `weekly-${report.domain}-${report.end}.html`;
  document.body.append(link);
  try {
    link.click();
  } finally {
    link.remove();
    setTimeout(() => URL.revokeObjectURL(link.href), READING_MS);
  }
}
