/*
 * Turns a finished WeeklyReport into an HTML file, the markup for its preview, and plain text. The
 * file wraps the very markup that the preview shows, so the two can't drift apart; the plain text
 * is put together separately from the same report and shared wording. Content and text each
 * validate the branding before using it, and a setting that fails validation throws instead of
 * being printed.
 */
import { PRODUCT_NAME } from '../../brand.ts';
import type { WhiteLabelConfig } from '../../daemon-registry/inputs/branding.ts';
import { formatInt, plural } from '../../plain-number.ts';
import { html, type Markup } from '../markup.ts';
import { validateWhiteLabelConfig, type WhiteLabel } from '../white-label.ts';
import { dailyClicks } from './daily-clicks.ts';
import { weeklyPrintStyles } from './weekly-print-styles.ts';
import type { Measure, WeeklyReport } from './weekly-report.ts';
import { change, valueText } from './weekly-words.ts';

type Branding = WhiteLabelConfig | null;

const TITLE = 'Weekly intelligence report';
const OFFLINE = 'Offline copy. Check current data before acting.';
const STALE = 'Search Console figures are behind the latest final day.';
const MOST_EVENTS = 3;

/** The whole file. It needs nothing from anywhere else, and runs nothing. */
export function weeklyHtml(report: WeeklyReport, branding: Branding): string {
  // The policy travels inside the file because a saved copy has no response headers. Inline styles
  // must stay allowed, for the style element and for the brand block's border colour; images can
  // only be data URIs, as the logo is.
  const head = html`<!doctype html><html lang="en-AU"><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"><meta name="viewport" content="width=device-width, initial-scale=1"><title>${TITLE}</title>`;
  const body = html`<body class="weekly-file"><article class="weekly-sheet" aria-label="${TITLE}">${weeklyContent(report, branding)}</article></body></html>`;
  // A style sheet isn't escaped: its quotes and ">" would no longer be its own.
  return `${head.__html}<style>${weeklyPrintStyles}</style></head>${body.__html}`;
}

/** What the file and its preview both show. */
export function weeklyContent(report: WeeklyReport, branding: Branding): Markup {
  // Null leaves out both the brand block and the credits.
  const identity = validateWhiteLabelConfig(branding);
  const credits = credit(identity);
  // Plain strings put into the template are escaped, while Markup from the helpers goes in as it
  // is. Text from the report or the branding should therefore reach it as a string, never as
  // ready-made Markup.
  return html`${identity ? brandBlock(identity) : ''}<header><h2>${TITLE}</h2><strong>${report.domain}</strong></header><div class="weekly-lead"><div><p>${report.current}</p><h3>${report.headline}</h3><p>${report.summary}</p>${report.offline ? warning(OFFLINE) : ''}${report.stale ? warning(STALE) : ''}${report.whose.map(warning)}</div>${dailyClicks(report.bars)}</div><p class="weekly-period">Compared with ${report.previous}</p><div class="weekly-figures">${report.measures.map(figure)}</div><div class="weekly-breakdown">${landingPages(report)}${changes(report)}</div><section class="weekly-next"><h3>Next step</h3><p>${report.next}</p></section><footer><p>Search Console · ${report.searchScope} · Pacific time. GA4 · all organic search sources in the property’s time zone.</p><p>Partial totals include reported days only. A dash means no figure was available. Clicks and sessions measure different activity.</p>${credits ? html`<p class="weekly-brand-footer">${credits}</p>` : ''}</footer>`;
}

/** The same in plain text, for a message. */
export function weeklySummary(report: WeeklyReport, branding: Branding): string {
  const identity = validateWhiteLabelConfig(branding);
  // Entries that don't apply come out as undefined, false or an empty string, and the filter drops
  // them, so no blank lines are left. Without an agency name the text begins with the domain.
  return [
    identity?.agencyName,
    `${report.domain} · ${TITLE}`,
    `${report.current} compared with ${report.previous}`,
    `${report.headline} ${report.summary}`,
    ...report.measures.map(
      ({ label, current, days, previous, previousDays, delta }) =>
        `${label} · ${valueText(current)} (${days}/7 days), previously ${valueText(previous)} (${previousDays}/7 days) · ${change(delta)}`,
    ),
    `Search Console · ${report.searchScope} · Pacific time. GA4 · all organic sources in the property’s time zone.`,
    ...report.whose,
    report.stale && STALE,
    report.offline && OFFLINE,
    `${report.releaseLine}. ${report.freezeLine}.`,
    report.next,
    credit(identity),
  ]
    .filter(Boolean)
    .join('\n');
}

/**
 * Gives an empty string when there is nothing to credit, which both callers take as a sign to
 * leave the line out.
 */
function credit(identity: WhiteLabel | null): string {
  if (!identity) return '';
  const { footerText, hideProductCredit } = identity;
  return [footerText, !hideProductCredit && `Prepared with ${PRODUCT_NAME}`].filter(Boolean).join(' · ');
}

function brandBlock({ accentColor, logoDataUri, agencyName }: WhiteLabel): Markup {
  const logo = logoDataUri ? html`<img src="${logoDataUri}" alt="">` : '';
  return html`<div class="weekly-brand" style="border-color:${accentColor}">${logo}<strong>${agencyName}</strong></div>`;
}

function warning(text: string): Markup {
  return html`<p class="weekly-warning">${text}</p>`;
}

function figure({ label, current, previous, days, previousDays, delta }: Measure): Markup {
  // No figure to compare and no change at all both count as none. That test must come first, or
  // null and 0 would fall through to down.
  const direction = !delta ? 'none' : delta > 0 ? 'up' : 'down';
  return html`<section><h3>${label}</h3><p><strong>${valueText(current)}</strong><span data-direction="${direction}">${change(delta)}</span></p><p>${days}/7 days · Previously ${valueText(previous)} (${previousDays}/7 days)</p></section>`;
}

function landingPages({ leaders, landingDays, rankingNotes }: WeeklyReport): Markup {
  // The leader's bar fills the width and the others are drawn in proportion: beside 124 sessions,
  // 46 take about 37 of 100. The 1 keeps the divisor above zero when the list is empty or holds
  // only zeros.
  const most = Math.max(1, ...leaders.map(({ sessions }) => sessions));
  const rows = leaders.map(
    ({ label, sessions, engaged }) =>
      html`<li><p><bdi>${label}</bdi><span>${plural(sessions, 'session')} · ${formatInt(engaged)} engaged</span></p><svg viewBox="0 0 100 2" preserveAspectRatio="none" aria-hidden="true" focusable="false"><rect width="${(100 * sessions) / most}" height="2"></rect></svg></li>`,
  );
  // An empty list has two meanings: days were reported but had no sessions, or no day had complete
  // data.
  const none = landingDays > 0 ? 'No sessions on reported days.' : 'No complete landing page data.';
  return html`<section><h3>Top organic landing pages</h3><p>GA4 · ${landingDays} of 7 days with complete page data</p>${rankingNotes ? html`<p>${rankingNotes}</p>` : ''}${rows.length > 0 ? html`<ol>${rows}</ol>` : html`<p class="weekly-empty">${none}</p>`}</section>`;
}

function changes({ releaseLine, freezeLine, events }: WeeklyReport): Markup {
  // Takes the first three as they come. Nothing is sorted here, so the order that the note below
  // promises must already be in events.
  const shown = events.slice(0, MOST_EVENTS);
  const rows = shown.map(
    ({ date, scope, state }) => html`<li>${date} · <bdi>${scope}</bdi> <span>${state}</span></li>`,
  );
  const cut =
    events.length > shown.length
      ? html`<p>Showing ${shown.length} of ${events.length} records, active freezes first.</p>`
      : '';
  // Goes with the rows, since without any there are no dates to read a cause into.
  const caution = shown.length > 0 ? html`<p>Dates alone cannot explain a change in traffic.</p>` : '';
  return html`<section><h3>Releases and freezes</h3><p>${releaseLine} · ${freezeLine}</p><ul>${rows}</ul>${cut}${caution}</section>`;
}
