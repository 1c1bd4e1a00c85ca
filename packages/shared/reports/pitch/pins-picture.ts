import { html, type Markup } from '../markup.ts';
import type { PitchedMap } from './pitch-facts.ts';

const WIDTH = 292;
const HEIGHT = 320;
const FIRST = { x: 34, y: 48 };
/** From the first pin of a line to its last. */
const ACROSS = 224;
const RADIUS = { 5: 18, 7: 15 };

/** The business's place in the list at every point of the grid, as on a map: north is up. */
export function pinsPicture({ size, ranks, edges }: PitchedMap, around: string): Markup {
  const step = ACROSS / (size - 1);
  const radius = size > 5 ? RADIUS[7] : RADIUS[5];
  const pins = ranks.map((rank, at) => {
    const x = round(FIRST.x + (at % size) * step);
    const y = round(FIRST.y + Math.floor(at / size) * step);
    if (rank === null) return html`<g class="off"><circle cx="${x}" cy="${y}" r="3"/></g>`;
    return html`<g class="${rank <= 3 ? 'top' : 'seen'}"><circle cx="${x}" cy="${y}" r="${radius}"/><text x="${x}" y="${y + 5}">${rank}</text></g>`;
  });
  const middle = FIRST.y + ACROSS / 2;
  const labels = [
    [edges.north, `translate(${WIDTH / 2} 12)`],
    [edges.south, `translate(${WIDTH / 2} ${HEIGHT - 4})`],
    [edges.west, `translate(10 ${middle}) rotate(-90)`],
    [edges.east, `translate(${WIDTH - 2} ${middle}) rotate(-90)`],
  ].map(([name, where]) => (name ? html`<text class="edge" transform="${where!}">${name}</text>` : ''));
  return html`<svg class="pins" viewBox="0 0 ${WIDTH} ${HEIGHT}" role="img" aria-label="Your place on Google Maps at ${ranks.length} points around ${around}">${labels}${pins}</svg>`;
}

function round(length: number): number {
  return Number(length.toFixed(2));
}
