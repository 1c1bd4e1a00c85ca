import type { ReportPreviewResult } from '#shared/daemon-registry/client-report.ts';
import { monthlyDocument } from '#shared/reports/monthly/monthly-document.ts';
import { validateWhiteLabelConfig } from '#shared/reports/white-label.ts';
import type { ServiceContext } from '../../service-context.ts';
import { paperFonts } from '../paper-fonts.ts';
import { reportBranding } from '../report-branding.ts';
import { noteMonth, type ReportRequest } from './client-report.ts';

const LEFT_OUT = 'Enquiries are not set up for this site, so its exported reports leave them out.';

/** A report as it would be exported now. While the saved branding is damaged, it bears none. */
export async function previewReport(
  { stores: { workspace }, storeWork }: ServiceContext,
  request: ReportRequest,
): Promise<ReportPreviewResult> {
  const report = await storeWork.read('clientReport', request);
  const brand = validateWhiteLabelConfig(reportBranding(workspace, request.siteUid).branding);
  const html = monthlyDocument(report, brand, paperFonts(report, brand));
  const { earlierReleases: _inTheFile, verdicts: _forLaterReports, ...data } = report;
  const { current } = data.enquiries;
  if (current.status === 'not_set_up') current.note = LEFT_OUT;
  return {
    html,
    generatedAt: data.generatedAt,
    data,
    noteMonth: noteMonth(data.period),
  };
}
