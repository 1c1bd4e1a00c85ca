import { html } from '../markup.ts';
import { brandStyle } from '../paper/paper-brand.ts';
import { paperPage } from '../paper/paper-page.ts';
import type { WhiteLabel } from '../white-label.ts';
import type { PitchFacts } from './pitch-facts.ts';
import { pitchPaper } from './pitch-paper.ts';

/** The file that a prospect is sent. `fonts` are the style rules that bring them. */
export function pitchDocument(facts: PitchFacts, brand: WhiteLabel | null, fonts: string): string {
  const colours = brand ? html` style="${brandStyle(brand)}"` : '';
  const paper = html`<article class="paper pitch" aria-label="Website check"${colours}>
${pitchPaper(facts, brand)}
</article>`;
  return paperPage(`${facts.name}, website check`, paper, fonts);
}
