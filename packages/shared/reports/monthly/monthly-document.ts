import { html } from '../markup.ts';
import { brandStyle } from '../paper/paper-brand.ts';
import { paperPage } from '../paper/paper-page.ts';
import type { WhiteLabel } from '../white-label.ts';
import { type MonthlyReport, monthlyPaper } from './monthly-paper.ts';

/** The file that a client gets of a month. `fonts` are the style rules that bring them. */
export function monthlyDocument(data: MonthlyReport, brand: WhiteLabel | null, fonts: string): string {
  const colours = brand ? html` style="${brandStyle(brand)}"` : '';
  const paper = html`<article class="paper" aria-label="Monthly report"${colours}>
${monthlyPaper(data, brand)}
</article>`;
  return paperPage(`${data.siteName}, ${data.period.label}`, paper, fonts);
}
