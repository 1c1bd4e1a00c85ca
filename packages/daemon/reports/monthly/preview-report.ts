import type { ReportedRelease, ReportPreviewResult } from '#shared/daemon-registry/client-report.ts';
import { plural } from '#shared/plain-number.ts';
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
  const { earlierReleases, verdicts: _forLaterReports, ...data } = report;
  // From here on, the owner is spoken to: the client's page is written.
  const { current } = data.enquiries;
  if (current.status === 'not_set_up') current.note = LEFT_OUT;
  data.search.note = [data.search.note, alsoTold(earlierReleases)].filter(Boolean).join(' ') || null;
  return {
    html,
    generatedAt: data.generatedAt,
    data,
    noteMonth: noteMonth(data.period),
  };
}

/** The preview draws the month's own changes only, and nobody should send what they don't know of. */
function alsoTold(earlier: readonly ReportedRelease[]): string | null {
  if (earlier.length === 0) return null;
  const worse = earlier.filter(({ verdict }) => verdict === 'regressed').length;
  const ofThem = worse > 0 ? ` (${worse} went backwards)` : '';
  return `When exported, this report also tells what came of ${plural(earlier.length, 'earlier change')}${ofThem}.`;
}
