/*
 * Draws a small chart for each day as inline SVG, with two marks on one shared scale: the earlier
 * week's on the left, the latest on the right.
 */
import { html, type Markup } from '../markup.ts';
import type { DayOfClicks } from './weekly-report.ts';
import { valueText, weekday } from './weekly-words.ts';

const FLOOR = 54;
const TALLEST = 52;

/** Each day's clicks beside those of a week earlier. */
export function dailyClicks(bars: readonly DayOfClicks[]): Markup {
  // Never below 1, so a fortnight of zeros or blanks doesn't divide by zero.
  const peak = Math.max(1, ...bars.flatMap(({ current, previous }) => [current ?? 0, previous ?? 0]));
  // The earlier mark has to come first: the style sheet greys the first child of each SVG.
  const columns = bars.map(
    ({ day, current, previous }) =>
      html`<div><svg viewBox="0 0 32 56" aria-hidden="true" focusable="false">${mark(2, previous, peak)}${mark(17, current, peak)}</svg><span>${weekday(day)}</span><small>${valueText(previous)}<span> / </span><strong>${valueText(current)}</strong></small></div>`,
  );
  return html`<figure class="weekly-chart"><figcaption><strong>Daily Google clicks</strong><span>Previous / latest</span></figcaption><div class="weekly-columns">${columns}</div></figure>`;
}

/** A day without clicks shows a sliver, and one without a figure a dashed line. */
function mark(x: number, value: number | null, peak: number): Markup {
  if (value === null) {
    return html`<line x1="${x}" y1="50" x2="${x + 12}" y2="50" stroke="currentColor" stroke-width="1.5" stroke-dasharray="2 2"></line>`;
  }
  // With a peak of 75, 66 clicks give 46 units, so the bar starts at y 8. Small counts get at
  // least 2, to stand above the sliver of 1 for zero.
  const height = value === 0 ? 0 : Math.max(2, Math.round((value / peak) * TALLEST));
  return html`<rect x="${x}" y="${FLOOR - height}" width="12" height="${height || 1}" rx="1.2"></rect>`;
}
