/*
 * Lays out a month's report as HTML, once in full for the client and once in short for the owner.
 * Both start from the same data and call one function for each section; a section with nothing to
 * tell returns an empty string and so drops out. The sentences and table cells come from
 * monthly-words.ts, while the order, the headings and the bars are decided here. Every piece has
 * to be made with `html`, because a plain string is escaped when it is put into another piece, and
 * its tags would then show as text.
 */
import { PRODUCT_NAME } from '../../brand.ts';
import type { ClientReportData, ReportedRelease } from '../../daemon-registry/client-report.ts';
import type { EnquirySummary } from '../../daemon-registry/enquiry-summary.ts';
import type { WhiteLabelConfig } from '../../daemon-registry/inputs/branding.ts';
import { formatInt } from '../../plain-number.ts';
import { html, type Markup } from '../markup.ts';
import { brandMark } from '../paper/paper-brand.ts';
import {
  comparisonText,
  dayOfYear,
  ENQUIRY_SOURCE,
  jobsLines,
  longDate,
  receivedCell,
  searchCell,
  type Verdict,
  verdictText,
} from './monthly-words.ts';

export interface MonthlyReport extends ClientReportData {
  /** Changes from before the period that a client reads the verdict on only now. */
  earlierReleases: readonly ReportedRelease[];
}

/**
 * Null and a brand that isn't enabled come to the same here: a plain caption, no name and no
 * footer.
 */
type Brand = WhiteLabelConfig | null;

/** A verdict is told by its sign too: a client's paper has no green and no red. */
const SIGNS: Readonly<Record<Verdict, Markup>> = {
  worked: html`<path d="M4 10.5l4 4 8-9"/>`,
  regressed: html`<path d="M10 4v12M5 11l5 5 5-5"/>`,
  inconclusive: html`<path d="M4.5 10h11"/>`,
  waiting_gsc_lag: html`<circle cx="10" cy="10" r="6.5" stroke-dasharray="2.6 2.5"/>`,
};

/** All that a client reads. */
export function monthlyPaper(data: MonthlyReport, brand: Brand): Markup {
  // nowChecked brings its own leading line break, so it follows `done` directly and leaves no gap
  // when it is empty.
  return html`${head(data, brand)}
${enquiriesForClient(data)}
${ownersNote(data, brand)}
${done(data)}${nowChecked(data)}
${datedNotes(data)}
${visits(data)}
${footer(brand)}`;
}

/** The same in short for the owner, who is told of enquiries also where there are none to tell a client of. */
export function monthlyPreview(data: ClientReportData, brand: Brand): Markup {
  // Without evidence `proof` returns nothing, so the owner's list has the verdicts but no bars.
  // The releases are copied, which leaves the caller's data as it was.
  const releases = data.releases.map((release) => ({ ...release, evidence: null }));
  return html`${head(data, brand)}
${enquiries(data, jobsLines(data.enquiries.current))}
${done({ ...data, releases })}
${visits(data)}
${footer(brand)}`;
}

function head({ siteName, domain, period, timeZoneSource }: ClientReportData, brand: Brand): Markup {
  // The zone is printed either way; this only adds that nobody chose it.
  const assumed = timeZoneSource === 'fallback_utc' ? ' (no time zone set, so UTC is used)' : '';
  return html`<header class="paper-head">
${brand?.enabled ? brandMark(brand) : html`<p class="caption">Monthly report</p>`}
<h1 class="client">${siteName}</h1>
<p class="about">${domain} · ${period.label} · times in ${period.timeZone}${assumed}</p>
</header>`;
}

/** Nothing where nobody ever counted them. While none is judged, "0 confirmed as genuine" would read as if all were rubbish. */
function enquiriesForClient(data: ClientReportData): Markup | '' {
  const { current } = data.enquiries;
  // A month from before counting began isn't caught here: it keeps its section, which gives the
  // reason for the missing number.
  if (current.status === 'not_set_up') return '';
  const jobs = jobsLines(current);
  // Relies on jobsLines putting the "confirmed as genuine" sentence first. With 13 received and 13
  // waiting, only that one goes, and "13 enquiries have no verdict yet" stays.
  return enquiries(data, current.awaitingVerdict === current.received ? jobs.slice(1) : jobs);
}

function enquiries(
  { enquiries: { current, previous, lastYear } }: ClientReportData,
  jobs: readonly Markup[],
): Markup {
  const months = [current, previous, lastYear];
  // The three bars share one scale: with 41, 34 and 26 they are 1, 0.8293 and 0.6341 long. The
  // floor of 1 matters when no month has a count above zero, as an unknown month would otherwise
  // get a bar of length zero, which is none.
  const most = Math.max(1, ...months.map(({ received }) => received ?? 0));
  // An empty note falls back to the general sentence too, hence || and not ??.
  const unknown =
    current.received === null
      ? html`<p class="faint">${current.note || 'Enquiry numbers are not known for this period.'}</p>`
      : '';
  return html`<section class="enquiries">
<h2 class="heading">Enquiries</h2>
<div class="answer">
<table aria-label="Enquiries"><tbody>
${months.map((month) => monthRow(month, month === current, most))}</tbody></table>
<div class="said">${unknown}${comparisonText(current, previous) ?? ''}${jobs}</div>
</div>
<p class="source">${ENQUIRY_SOURCE}</p>
</section>`;
}

/** Its line is as long as its count, and dashed where the count isn't whole. */
function monthRow(month: EnquirySummary, isCurrent: boolean, most: number): Markup {
  const { received, coverage, period } = month;
  // Unknown comes first, so a month without a count is 'none' whatever its coverage says.
  const state = received === null ? 'none' : coverage === 'partial' ? 'partly' : 'whole';
  // An unknown month is drawn at full length, and its class lets the style tell it from a real
  // maximum.
  return html`<tr class="${isCurrent ? 'now ' : ''}${state}"><th scope="row">${period.label}</th><td>${line(received ?? most, most)}${receivedCell(month)}</td></tr>
`;
}

function ownersNote({ note }: ClientReportData, brand: Brand): Markup | '' {
  if (!note?.trim()) return '';
  // A blank line parts paragraphs, and a single break stays inside one: "One\ntwo\n\nThree" gives
  // two. The pattern takes a whole run of blank lines at once, so no empty paragraph comes out.
  const paragraphs = note.trim().split(/\s*\n\s*\n\s*/);
  // The bdi element keeps a name written from right to left from reordering the words around it.
  return html`<section class="note">
<h2 class="heading">${brand?.enabled ? html`From <bdi>${brand.agencyName}</bdi>` : 'Note'}</h2>
${paragraphs.map((text) => html`<p>${text}</p>`)}
</section>`;
}

function done({ releases, period }: ClientReportData): Markup {
  // This section stays even when empty, so that a month without changes says so; the one for
  // earlier changes is left out instead.
  return html`<section class="done">
<h2 class="heading">What was done</h2>
${releases.length > 0 ? changes(releases) : html`<p class="faint">No website changes were logged in ${period.label}.</p>`}
</section>`;
}

function nowChecked({ earlierReleases }: MonthlyReport): Markup | '' {
  if (earlierReleases.length === 0) return '';
  return html`
<section class="done">
<h2 class="heading">Earlier changes, now checked</h2>
${changes(earlierReleases)}
</section>`;
}

function changes(releases: readonly ReportedRelease[]): Markup {
  // No verdict yet and waiting for Google share a sign, but verdictText gives them different
  // sentences.
  const list = releases.map(
    (release) =>
      html`<li><svg class="sign" viewBox="0 0 20 20" aria-hidden="true">${SIGNS[release.verdict ?? 'waiting_gsc_lag']}</svg><p><b>${longDate(release.date)}: <bdi>${release.label}</bdi></b>. <span>${verdictText(release.verdict, release.readyDate)}</span></p>${proof(release)}</li>
`,
  );
  return html`<ul>${list}</ul>`;
}

/** The clicks that the verdict compares. Before there is one, those afterwards are still coming in. */
function proof({ verdict, evidence }: ReportedRelease): Markup | '' {
  if (!verdict || verdict === 'waiting_gsc_lag' || !evidence) return '';
  const { windowDays, preClicks, postClicks } = evidence;
  // Zero clicks is a figure and may be compared; only null, which is unknown, drops the proof.
  if (preClicks === null || postClicks === null) return '';
  // The larger side fills the scale: 594 before and 700 after give 0.8486 and 1. If both are zero,
  // both numbers are printed without a bar.
  const most = Math.max(1, preClicks, postClicks);
  const row = (when: string, clicks: number) =>
    html`<dt>${windowDays} days ${when}</dt><dd>${line(clicks, most)}${formatInt(clicks)}</dd>`;
  return html`<dl class="proof"><div>${row('before', preClicks)}</div><div class="later">${row('after', postClicks)}</div></dl>`;
}

function datedNotes({ timelineNotes }: ClientReportData): Markup | '' {
  if (timelineNotes.length === 0) return '';
  const notes = timelineNotes.map(
    ({ date, text }) => html`<div><dt>${dayOfYear(date)}</dt><dd>${text}</dd></div>`,
  );
  return html`<section class="dated">
<h2 class="heading">Worth knowing</h2>
<dl>${notes}</dl>
</section>`;
}

function visits({ search: { current, previous, dataThrough, note } }: ClientReportData): Markup {
  // `window` is the period of days here, not the browser's global object.
  const rows = [current, previous].map(
    (window) =>
      html`<tr><th scope="row">Visits from Google, ${window.label}</th><td>${searchCell(window)}</td></tr>
`,
  );
  const through = dataThrough ? `, final figures up to ${longDate(dataThrough)}` : '';
  return html`<section class="visits">
<h2 class="heading">Google search <span>(supporting detail)</span></h2>
<table aria-label="Google search (supporting detail)"><tbody>
${rows}</tbody></table>
${note ? html`<p class="faint">${note}</p>` : ''}
<p class="source">Source: Google Search Console${through}.</p>
</section>`;
}

function footer(brand: Brand): Markup | '' {
  // Without an enabled brand the credit goes as well, since it is part of the brand's sentence.
  if (!brand?.enabled) return '';
  const credit = brand.hideProductCredit ? '' : ` with ${PRODUCT_NAME}`;
  // The brand's own text replaces the whole sentence, credit included, whatever hideProductCredit
  // says.
  return html`<footer>${brand.footerText || `Prepared by ${brand.agencyName}${credit}.`}</footer>`;
}

/** A line for a figure, as long as its share of the largest. Nothing has no length. */
function line(figure: number, most: number): Markup | '' {
  // Returning here also means that zero is never divided by zero.
  if (figure === 0) return '';
  // Hidden from screen readers because the number itself stands beside it. The share is handed to
  // the style as a custom property, cut to four decimals.
  return html`<span class="length" aria-hidden="true" style="--of:${(figure / most).toFixed(4)}"></span>`;
}
