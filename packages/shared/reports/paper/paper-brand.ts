import type { WhiteLabelConfig } from '../../daemon-registry/inputs/branding.ts';
import { html, type Markup } from '../markup.ts';

/** A lighter colour has a contrast of less than 4.5:1 on white. */
const PALEST_LUMINANCE = 1.05 / 4.5 - 0.05;

/** The colours of an identity, as the style of its paper. One that is too pale for bars only draws the rule under the head. */
export function brandStyle({ accentColor }: WhiteLabelConfig): string {
  if (!accentColor) return '';
  const strong = luminance(accentColor) > PALEST_LUMINANCE ? 'var(--p-ink)' : accentColor;
  return `--accent-of-brand:${accentColor};--strong-of-brand:${strong}`;
}

export function brandMark({ logoDataUri, agencyName }: WhiteLabelConfig): Markup {
  const logo = logoDataUri ? html`<img src="${logoDataUri}" alt="">` : '';
  // Printed, <strong> gives the PDF a tag that its readers don't know.
  return html`<div class="brand-mark">${logo}<b>${agencyName.trim() || 'Agency name'}</b></div>`;
}

/** From 0 for black to 1 for white, as WCAG measures it. */
function luminance(colour: string): number {
  const [red, green, blue] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(colour.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
