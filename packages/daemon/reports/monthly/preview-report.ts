import type { ReportPreviewResult } from '#shared/daemon-registry/client-report.ts';
import { monthlyDocument } from '#shared/reports/monthly/monthly-document.ts';
import { validateWhiteLabelConfig } from '#shared/reports/white-label.ts';
import type { ServiceContext } from '../../service-context.ts';
import { paperFonts } from '../paper-fonts.ts';
import { reportBranding } from '../report-branding.ts';
import { noteMonth, type ReportRequest } from './client-report.ts';

/** A report as it would be exported now. While the saved branding is damaged, it bears none. */
export async function previewReport(
  { stores: { workspace }, storeWork }: ServiceContext,
  request: ReportRequest,
): Promise<ReportPreviewResult> {
  const data = await storeWork.read('clientReport', request);
  const brand = validateWhiteLabelConfig(reportBranding(workspace, request.siteUid).branding);
  return {
    html: monthlyDocument(data, brand, paperFonts(data, brand)),
    generatedAt: data.generatedAt,
    data,
    noteMonth: noteMonth(data.period),
  };
}
