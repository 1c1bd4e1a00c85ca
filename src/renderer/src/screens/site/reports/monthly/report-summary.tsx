import { useLayoutEffect, useRef } from 'react';
import type { ClientReportData } from '#shared/daemon-registry/client-report.ts';
import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';
import { monthlyPreview } from '#shared/reports/monthly/monthly-paper.ts';
import { brandStyle } from '#shared/reports/paper/paper-brand.ts';
import { paperStyles } from '#shared/reports/paper/paper-styles.ts';
import { useFileStyles } from '../use-file-styles.ts';

interface ReportSummaryProps {
  data: ClientReportData;
  /** Null while it isn't known which identity the report will carry. */
  brand: WhiteLabelConfig | null;
}

/** A month's report on its sheet of A4. The file that a client gets says more. */
export function ReportSummary({ data, brand }: ReportSummaryProps) {
  const sheet = useRef<HTMLElement>(null);
  const colours = brand?.enabled ? brandStyle(brand) : '';
  const { __html: content } = monthlyPreview(data, brand);
  useFileStyles(paperStyles);
  useLayoutEffect(() => {
    const paper = sheet.current!;
    paper.style.cssText = colours;
    // Whatever stands in it was escaped when it was made, so these are attributes and never words. The window refuses
    // styles within its markup, and draws the tips itself.
    paper.innerHTML = content.replaceAll(' style="', ' data-style="').replaceAll(' title="', ' data-tip="');
    for (const part of paper.querySelectorAll<HTMLElement>('[data-style]')) {
      part.style.cssText = part.dataset.style!;
    }
  }, [content, colours]);
  return <article ref={sheet} className="paper" aria-label="Client report preview" />;
}
