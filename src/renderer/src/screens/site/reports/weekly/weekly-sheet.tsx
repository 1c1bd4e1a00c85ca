import { useLayoutEffect, useRef } from 'react';
import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';
import { weeklyContent } from '#shared/reports/weekly/weekly-document.ts';
import { weeklyPrintStyles } from '#shared/reports/weekly/weekly-print-styles.ts';
import type { WeeklyReport } from '#shared/reports/weekly/weekly-report.ts';
import { useFileStyles } from '../use-file-styles.ts';

/** The window refuses styles within its markup, so this one is set through the element. */
const ACCENT = /^(<div class="weekly-brand") style="border-color:(#[\da-f]{6})"/;

/** The report as its file shows it: the same markup, dressed by the same sheet. */
export function WeeklySheet({ report, branding }: { report: WeeklyReport; branding: WhiteLabelConfig }) {
  const sheet = useRef<HTMLElement>(null);
  const { __html: content } = weeklyContent(report, branding);
  useFileStyles(weeklyPrintStyles);
  useLayoutEffect(() => {
    // Whatever stands in it was escaped when it was made.
    sheet.current!.innerHTML = content.replace(ACCENT, '$1');
    const accent = ACCENT.exec(content)?.[2];
    if (accent) sheet.current!.querySelector<HTMLElement>('.weekly-brand')!.style.borderColor = accent;
  }, [content]);
  return <article ref={sheet} className="weekly-sheet" aria-label="Weekly intelligence report" />;
}
