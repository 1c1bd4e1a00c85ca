/*
 * Lays out the paper for a prospect from facts that may be partly unknown: head, findings,
 * searches, first steps and footer. A part with nothing to tell becomes an empty string, so no
 * heading is left standing over an empty section. The lines about the search results are worked
 * out before the layout, because whether there are any decides how the sections are arranged. The
 * steps come from the rules in pitchFindings, while the sentences here test the same facts
 * themselves, so a changed condition has to change in both places.
 */
import { html, type Markup } from '../markup.ts';
import { longDate } from '../monthly/monthly-words.ts';
import { brandMark } from '../paper/paper-brand.ts';
import type { WhiteLabel } from '../white-label.ts';
import { pinsPicture } from './pins-picture.ts';
import {
  GOOD_SECONDS,
  isInAnswers,
  type PitchedMap,
  type PitchedPhone,
  type PitchFacts,
  top3Of,
} from './pitch-facts.ts';
import { NO_MAIN_HEADING, pitchFindings } from './pitch-findings.ts';

type Brand = WhiteLabel | null;

/** A page that takes longer fills the whole line. */
const SLOWEST_SECONDS = 7;
/** All of it is to fit on one sheet. */
const MOST_SEARCHES = 3;
const MOST_STEPS = 3;

/** All that stands on the page. The finding that a stranger understands at once opens it. */
export function pitchPaper(facts: PitchFacts, brand: Brand): Markup {
  const { map, phone } = facts;
  const results = searchResult(facts);
  // With a map, a phone time and results, the map opens the paper and the other two share one
  // section. If one of them is lacking, each of the rest gets a full section, since half a section
  // would stay blank.
  const sections =
    map && phone && results.length > 0
      ? html`${onMaps(map, facts)}${besideEachOther(phone, results)}`
      : html`${map ? onMaps(map, facts) : ''}${phone ? onPhones(phone) : ''}${results.length > 0 ? inResults(results, facts) : ''}`;
  return html`${head(facts, brand)}
${sections}${searches(facts)}${firstSteps(facts)}${footer(facts, brand)}`;
}

function head({ name, domain, trade, locality, lookedOn }: PitchFacts, brand: Brand): Markup {
  // Trade and locality together read "bricklaying in Highton, VIC 3216". One alone stands as it
  // was given, capital included, and with neither the filter below drops the gap, so no separator
  // is doubled.
  const business = trade && locality ? `${inSentence(trade)} in ${locality}` : (trade ?? locality);
  const about = [domain, business, `looked at on ${longDate(lookedOn)}`].filter(Boolean).join(' · ');
  return html`<header class="paper-head">
${brand ? brandMark(brand) : html`<p class="caption">Website check</p>`}
<h1 class="client">${name}</h1>
<p class="about">${about}</p>
</header>`;
}

function onMaps(map: PitchedMap, { suburb }: PitchFacts): Markup {
  const around = suburb ?? 'your business';
  return html`<section class="opening">
<h2 class="heading">On Google Maps</h2>
<div class="answer"><div>
<p class="huge">${top3Of(map)}<span> of ${map.ranks.length}</span></p>
<p class="meaning">places around ${around} where Google Maps lists you among the first three for “${map.search}”.</p>
<p class="how">Each point is a search made from there, up to ${map.radiusKm} km out. The number is your place in the list; a dot means that you are not in the first 20.</p>
</div>${pinsPicture(map, around)}</div>
</section>
`;
}

function onPhones(phone: PitchedPhone): Markup {
  return html`<section class="opening">
<h2 class="heading">On a phone</h2>
<div class="answer"><p class="huge">${howLong(phone)}</p><div class="beside"><p class="finding">${untilShown(phone)}</p>${pace(phone)}</div></div>
</section>
`;
}

/**
 * Each half needs its own div: the style sheet places the direct children of .halves side by side,
 * and would otherwise treat heading and text as separate cells.
 */
function besideEachOther(phone: PitchedPhone, results: readonly Markup[]): Markup {
  return html`<section class="halves"><div>
<h2 class="heading">On a phone</h2>
<p class="big">${howLong(phone)}</p>
<p>${untilShown(phone)}</p>
${pace(phone)}
</div><div>
<h2 class="heading">In the search results</h2>
${results}
</div></section>
`;
}

function howLong({ seconds }: PitchedPhone): Markup {
  return html`${seconds}<span> ${seconds === 1 ? 'second' : 'seconds'}</span>`;
}

/**
 * A visitors' figure is the time that three of four stayed within, so the fourth waited longer. A
 * test is a single measurement and allows no such addition.
 */
function untilShown({ seenBy }: PitchedPhone): string {
  const what = seenBy === 'visitors of any page' ? 'of your pages' : 'of your home page';
  return `until the main part ${what} shows${seenBy === 'test' ? '' : ', for one visitor in four even later'}.`;
}

/**
 * Both marks share one scale that ends at 7 seconds: 3.5 seconds fill half the line (0.5000), the
 * limit of 2.5 stands at 35.71%, and 9 seconds are capped at 1 so that the bar stays inside. The
 * style sheet multiplies --of but uses --at directly as a position, hence a bare factor and a
 * percentage.
 */
function pace({ seconds }: PitchedPhone): Markup {
  const part = (of: number) => Math.min(1, of / SLOWEST_SECONDS);
  return html`<div class="pace" role="img" aria-label="${seconds} s; Google calls up to ${GOOD_SECONDS} s good"><span class="run" style="--of:${part(seconds).toFixed(4)}"></span><span class="at" style="--at:${(part(GOOD_SECONDS) * 100).toFixed(2)}%">good: up to ${GOOD_SECONDS} s</span></div>`;
}

function inResults(results: readonly Markup[], { mayGoogleRead, page }: PitchFacts): Markup {
  // Said only when reading is known to be allowed and the page is neither unlisted nor failing. An
  // unknown permission (null) keeps the sentence away.
  const open =
    mayGoogleRead && page && !page.isUnlisted && page.httpStatus < 400
      ? html`<p>Google is allowed to read your home page. Nothing stands in the way there.</p>`
      : '';
  return html`<section>
<h2 class="heading">In the search results</h2>
<div>${results}${open}</div>
</section>
`;
}

/** How the home page presents itself to whoever searches, as far as it was read. */
function searchResult({ domain, page, mayGoogleRead, trade, suburb }: PitchFacts): Markup[] {
  const said: Markup[] = [];
  if (mayGoogleRead === false) {
    said.push(
      html`<p class="finding">Your site asks Google not to read the home page: see ${domain}/robots.txt.</p>`,
    );
  }
  if (page?.isUnlisted) {
    said.push(html`<p class="finding">Your home page asks search engines not to list it (“noindex”).</p>`);
  }
  // Compared with false, because a missing page gives undefined here, and a plain negation would
  // call its site insecure.
  if (page?.isSecure === false) {
    said.push(
      html`<p class="finding">Browsers call your site “not secure”: it has no encrypted connection.</p>`,
    );
  }
  // The title of an error page says nothing about the business, so an error takes the place of any
  // verdict on the title.
  if (page && page.httpStatus >= 400) {
    said.push(html`<p class="finding">Your home page answers with an error (HTTP ${page.httpStatus}).</p>`);
  } else if (page?.title) {
    const named = {
      trade: trade && html`<b>${inSentence(trade)}</b>`,
      suburb: suburb && html`<b>${suburb}</b>`,
    };
    // Leaves the words that are known and that the title lacks. With the trade known but not in
    // the title, and no suburb known, one word remains: "It doesn’t say bricklaying."
    const missing = [page.saysTrade ? null : named.trade, page.saysPlace ? null : named.suburb].filter(
      (word) => word !== null && word !== '',
    );
    // Nothing missing is praise only when both trade and suburb are known; otherwise there was
    // something that couldn't be checked, and the verdict stays empty.
    const verdict =
      missing.length === 2
        ? html` It says neither ${missing[0]!} nor ${missing[1]!}.`
        : missing.length === 1
          ? html` It doesn’t say ${missing[0]!}.`
          : trade && suburb
            ? ' It says what you do and where.'
            : '';
    said.push(
      html`<div class="result"><span>${domain}</span><b>${page.title}</b></div>`,
      html`<p class="finding">This is how your home page introduces itself.${verdict}</p>`,
    );
  } else if (page?.title === null) {
    // Strictly null, a page known to have no title. Where the title couldn't be told it is
    // undefined, and no line is written.
    said.push(html`<p class="finding">Your home page has no title, so Google has to make one up.</p>`);
  }
  if (page?.h1 === null) said.push(html`<p>${NO_MAIN_HEADING}</p>`);
  return said;
}

function searches(facts: PitchFacts): Markup | '' {
  const rows = facts.searches
    .slice(0, MOST_SEARCHES)
    .map(({ query, rank }) =>
      row(query, rank === null ? 'not among the first websites' : html`<b>place ${rank}</b>`),
    );
  // Added after the searches were cut to three, so the table can have four rows. Null means that
  // no answer was seen or that its links are unknown, and then the row is left out rather than
  // reading as a no.
  const isNamed = isInAnswers(facts);
  if (isNamed !== null) {
    rows.push(
      row('Google’s AI answer', isNamed ? html`<b>leads to your site</b>` : 'leads to others, not to you'),
    );
  }
  if (rows.length === 0) return '';
  return html`<section>
<h2 class="heading">When people search</h2>
<table aria-label="Searches"><tbody>${rows}</tbody></table>
</section>
`;
}

function row(name: string, value: string | Markup): Markup {
  return html`<tr><th scope="row">${name}</th><td>${value}</td></tr>`;
}

function firstSteps(facts: PitchFacts): Markup | '' {
  // Findings without a step are dropped before the cut, so they never use up one of the three
  // places. The findings arrive with the weightiest first, so the cut takes the least pressing.
  const steps = pitchFindings(facts)
    .flatMap(({ step }) => (step === null ? [] : html`<li>${step}</li>`))
    .slice(0, MOST_STEPS);
  if (steps.length === 0) return '';
  return html`<section class="first-steps">
<h2 class="heading">What we would do first</h2>
<ol>${steps}</ol>
</section>
`;
}

/** The agency's own line is how a reader can answer. */
function footer({ lookedOn, phone }: PitchFacts, brand: Brand): Markup {
  const contact = brand
    ? html`<p class="contact"><b>${brand.agencyName}</b>${brand.footerText ?? ''}</p>`
    : '';
  // The second source is named only when the paper shows a phone time.
  return html`<footer>${contact}<p>Read from public pages${phone ? ' and pagespeed.web.dev' : ''} on ${longDate(lookedOn)}. You can check each line yourself.</p></footer>`;
}

/** "Bricklaying" begins a field, and "bricklaying" stands in a sentence. "NDIS support" stays as it is. */
function inSentence(trade: string): string {
  // Lowers the first letter only if a small letter follows it, which leaves abbreviations whole.
  // An empty trade doesn't match and comes back unchanged, so the first character is there
  // whenever it is read.
  return /^\p{Lu}\p{Ll}/u.test(trade) ? trade[0]!.toLowerCase() + trade.slice(1) : trade;
}
