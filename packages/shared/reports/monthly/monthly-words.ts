/*
 * Puts a month's counts, verdicts, amounts and dates into the words that the report prints. What
 * isn't known is kept apart from zero throughout: null leads to "Not known", or to no sentence,
 * and never to a 0. Text with emphasis or a class is returned as markup, and the rest as plain
 * strings that `html` escapes when they are placed. Dates all go through inWords, which keeps them
 * independent of the machine's time zone.
 */
import type { ClientReportSearchWindow, ReportedRelease } from '../../daemon-registry/client-report.ts';
import type { EnquirySummary, EnquiryValue } from '../../daemon-registry/enquiry-summary.ts';
import { LOCALE } from '../../plain-date.ts';
import { formatInt } from '../../plain-number.ts';
import { html, type Markup } from '../markup.ts';

/** The sentences of a month's report. What a client counts on in them is set bold. */

export type Verdict = NonNullable<ReportedRelease['verdict']>;

/** With fewer enquiries in either month, a change between the two says nothing. */
const THIN_COUNT = 10;
/**
 * These get a dollar sign, and the code behind the amount tells them apart.
 */
const DOLLARS = ['AUD', 'NZD', 'USD'];

export const ENQUIRY_SOURCE =
  'Source: enquiry receipts from the website form service and the verdicts given to each one, counted by arrival time.';

/**
 * The type asks for a sentence for each verdict, so a new verdict doesn't compile until it has
 * one.
 */
const VERDICTS: Readonly<Record<Verdict, string>> = {
  worked: 'Worked: more visits from Google search to the changed pages afterwards.',
  regressed: 'Went backwards: fewer visits from Google search to the changed pages afterwards.',
  inconclusive: 'No clear change in visits from Google search.',
  waiting_gsc_lag: "Too early to tell: Google's figures for the weeks after are not in yet.",
};

/** The change from the month before, or why there is nothing to tell; null where either month isn't known. */
export function comparisonText(current: EnquirySummary, previous: EnquirySummary): Markup | null {
  if (current.received === null || previous.received === null) return null;
  // Comes before the coverage check, so small numbers are explained as small even when a month is
  // partly counted too.
  if (Math.min(current.received, previous.received) < THIN_COUNT) {
    return html`<p class="faint">With numbers this small, a few enquiries either way is normal, so compare the counts rather than reading a trend into them.</p>`;
  }
  // Anything but 'full' stops the comparison, an unknown coverage included.
  if (current.coverage !== 'full' || previous.coverage !== 'full') {
    return html`<p class="faint">One of these periods is only partly counted, so they are not directly comparable.</p>`;
  }
  const difference = current.received - previous.received;
  if (difference === 0) return html`<p class="compared">The same as ${previous.period.label}.</p>`;
  // The sign is dropped because the words carry it: 12 after 15 is -3 and reads "3 fewer".
  const size = formatInt(Math.abs(difference));
  return html`<p class="compared"><b>${size}</b> ${difference > 0 ? 'more' : 'fewer'} than ${previous.period.label}.</p>`;
}

/** What became of the enquiries, a paragraph each. */
export function jobsLines(summary: EnquirySummary): Markup[] {
  const { received, qualified, won } = summary;
  // Zero and null both end here, as without enquiries there is nothing to tell of them.
  if (!received || qualified === null || won === null) return [];
  // An unknown number is taken as none for the sentence below. `worth` reads the summary itself,
  // where null still keeps the total from being final.
  const awaiting = summary.awaitingVerdict ?? 0;
  const spam = summary.spam ?? 0;
  // This sentence has to stay first: the client's report cuts it by position while no enquiry is
  // judged.
  const lines = [
    html`<p class="jobs"><b>${formatInt(qualified)}</b> confirmed as genuine; <b>${formatInt(won)}</b> became paid work.</p>`,
  ];
  // With neither amounts nor jobs won, nothing is said of worth.
  if (summary.wonValue.length > 0) lines.push(worth(summary));
  else if (won > 0) {
    lines.push(html`<p>No amounts were recorded against these jobs, so their value is not known.</p>`);
  }
  if (awaiting > 0) {
    const have = awaiting === 1 ? 'enquiry has' : 'enquiries have';
    lines.push(html`<p>${awaiting} ${have} no verdict yet, so these numbers can still change.</p>`);
  }
  if (spam > 0) lines.push(html`<p>${spam} marked as spam ${spam === 1 ? 'is' : 'are'} not counted.</p>`);
  return lines;
}

/** A total is ruled off twice, as books are, once nothing can change it any more. */
function worth({ wonValue, wonWithoutValue, awaitingVerdict, coverage }: EnquirySummary): Markup {
  // Each condition stands for something that could still change the sum: a job without an amount,
  // an enquiry without a verdict, days that aren't counted.
  const isFinal = wonWithoutValue === 0 && awaitingVerdict === 0 && coverage === 'full';
  // One amount for each currency, joined by "and"; they are never summed.
  const totals = wonValue.map(
    (value, at) =>
      html`${at > 0 ? ' and ' : ''}<b class="total${isFinal ? '' : ' unsettled'}">${money(value)}</b>`,
  );
  // The aside brings its own full stop, so the sentence ends with one either way.
  const end = wonWithoutValue
    ? html` <span class="aside">(no amount recorded for ${wonWithoutValue} ${wonWithoutValue === 1 ? 'job' : 'jobs'}).</span>`
    : '.';
  if (wonValue.length === 1) return html`<p class="jobs">Worth ${totals}${end}</p>`;
  return html`<p class="jobs several">Worth ${totals}${end} <span class="apart">Currencies are listed separately, never added together or converted.</span></p>`;
}

export function verdictText(verdict: Verdict | null, readyDate: string | null): string {
  // The expected date is used only while there is no verdict; a release waiting for Google has its
  // own sentence and shows no date.
  if (verdict) return VERDICTS[verdict];
  return readyDate ? `Not checked yet. Expected by ${longDate(readyDate)}.` : 'Not checked yet.';
}

export function receivedCell(summary: EnquirySummary): Markup {
  if (summary.received === null) return notKnown(unknownReason(summary));
  const text = formatInt(summary.received);
  const part = summary.coverage === 'partial' ? html` <span class="part">(part of the period)</span>` : '';
  // The length is that of the formatted text, separators included: "1,234" gives 5.
  return html`<span class="tally" style="--signs:${text.length}">${text}</span>${part}`;
}

export function searchCell({ clicks, knownDays, totalDays }: ClientReportSearchWindow): Markup {
  if (clicks === null) return notKnown('No Google Search Console data for those dates');
  // Shown only when days are missing, as in "1,802 (20 of 30 days)".
  const days =
    knownDays < totalDays ? html` <span class="part">(${knownDays} of ${totalDays} days)</span>` : '';
  return html`${formatInt(clicks)}${days}`;
}

function notKnown(reason: string): Markup {
  // As an image, the element is announced by its label, so a screen reader gives the reason too
  // and not just "Not known". The title shows the same reason on hover.
  return html`<span class="not-known" role="img" aria-label="Unknown: ${reason}" title="${reason}">Not known</span>`;
}

export function unknownReason({ note }: EnquirySummary): string {
  // Takes off one full stop at the end, so "Not set up." fits behind "Unknown: ".
  return (note || 'No enquiry data for this period').replace(/\.$/, '');
}

/** "$1,234.56 AUD" */
export function money({ cents, currency }: Pick<EnquiryValue, 'cents' | 'currency'>): string {
  // Amounts are kept in cents and divided only for display. Two decimals are both the least and
  // the most, so 5 cents reads 0.05 and whole amounts end in .00.
  const amount = (cents / 100).toLocaleString(LOCALE, { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  return `${DOLLARS.includes(currency) ? '$' : ''}${amount} ${currency}`;
}

/** "8 December 2026". What is no date stays as it is. */
export function longDate(date: string | null): string {
  if (!date) return 'not known';
  return inWords(date, { day: 'numeric', month: 'long', year: 'numeric' });
}

/** "8 December" */
export function dayOfYear(date: string): string {
  return inWords(date, { day: 'numeric', month: 'long' });
}

function inWords(date: string, parts: Intl.DateTimeFormatOptions): string {
  // Cutting to ten characters drops a time and its offset, which could move the day. The day is
  // read as midnight UTC and must be written in UTC too, or a zone west of it would show the day
  // before.
  const day = new Date(`${date.slice(0, 10)}T00:00:00Z`);
  // What can't be read as a date is returned whole, not cut to ten characters.
  return Number.isNaN(day.getTime()) ? date : day.toLocaleDateString(LOCALE, { ...parts, timeZone: 'UTC' });
}
