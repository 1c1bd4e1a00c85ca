import { wordsInFull } from '#gsc-segments/phrases.ts';
import { type Auditor, backedBy, doubted } from './auditor.ts';
import { factTexts } from './fact-texts.ts';
import type { Grounds } from './grounds.ts';
import type { Said } from './said.ts';
import { areaOf, areaWith, type ServedArea } from './served-area.ts';
import {
  ALSO_OTHER_THINGS,
  isThing,
  MOSTLY_THINGS,
  ONLY_PLACES,
  placesAmong,
  STATE,
  STREET,
  speaksOfPlace,
} from './suburb-names.ts';

export function suburbAuditor({ names, places }: Grounds): Auditor<Said, ServedArea & { factKey: string }> {
  // Most jobs are done in the same few suburbs.
  const known = [...new Set([...places, ...names])].map(areaOf);
  return {
    category: 'suburb',
    factKey: 'service_areas',
    // A key can name one too, as that of a branch's phone does.
    savedIn: (facts) =>
      factTexts(facts).map(({ factKey, key, text }) => ({ factKey, ...areaOf(`${key}. ${text}`) })),
    claimsIn: (pages) => pages.flatMap(({ text }) => suburbsIn(text)),
    judge({ value }, saved) {
      const isServed = areaWith(value, [...saved, ...known]);
      const fact = saved.find(isServed);
      if (fact) return backedBy(fact.factKey);
      return known.some(isServed)
        ? { status: 'verified', matchedFactKey: null, detail: 'The business is known to work there.' }
        : doubted('No recorded job does either.');
    },
    wordings: ({ extracted }) => [extracted],
    subject: () => '',
    mayBeReworded: () => true,
  };
}

/** Headings write these with a capital letter too: "Plumbers In Fremantle Since 2001". */
const AROUND_NAME = 'Covering|For|From|In|Near|Serv(?:ic)?ing|Since|The|To|With';
const WITH_SUCH_WORDS = 'Lane Cove|(?:Hamlyn|Raymond) Terrace|The (?:Gap|Parks|Vines)';
/** Also "O’Connor", "McMahons" and "Taupō". */
const WORD = `(?:${WITH_SUCH_WORDS}|(?!(?:${AROUND_NAME}|${STREET}|${STATE})(?!\\p{L}))\\p{Lu}(?:[\\p{L}-]|['’](?!s\\b))*\\p{L})`;
/** "Emergency Plumber Subiaco", but not "Subiaco Road". */
const NAMES = new RegExp(
  `(?<![\\p{L}\\w/.-]|[\\p{L}\\w]['’])${WORD}(?: ${WORD})*(?![\\p{L}\\w/-]| (?:${STREET})\\b)`,
  'gu',
);

const WORKER =
  '(?:\\w{2,}(?:er|or|ian|ist|ant)s?|(?:agent|clinic|firm|home|installation|job|mechanic|office|physio|repair|salon|service)s?|work(?:ed|ing)?)';
const TRADE = `(?:${WORKER}|\\w+ing|childcare|control|gyms?|hire|school|solar|vets?|wash)`;
const WITHIN = '(?:in|near|across|around|throughout)';
/** What stands behind these is a place, known or not. But "specialists in" speaks of any thing, and so does "dinner in". */
const SERVED = new RegExp(
  `\\b(?:serv(?:es?|(?:ic)?ing)|cover(?:s|ing)?|(?:based|located) in|(?!leader|special)${WORKER} (?:(?<=s )|(?!in ))${WITHIN}) (?:Greater )?$`,
  'i',
);
/** The same in lists and data. */
const PLACES_ARE = /\b(?:(?:areas|suburbs|towns): |(?:areaServed|addressLocality)"?:\s?"?)$/i;
/** Behind these it is one if there is such a place: "Gyms in Albury", "Pest Control Bendigo". */
const NEAR = new RegExp(`\\b(?:${WITHIN}|(?:come|out|travel) to|${TRADE}(?: for)?) $`, 'i');
const BEFORE_TRADE = new RegExp(`^ (?:[a-z]+ )?${TRADE}\\b`, 'i');
const BEFORE_STATE = new RegExp(`^,? (?:${STATE})\\b`);

/** A heading such as "Areas we service", or the name of such a list in data. */
const OVER_PLACES = /(?:areas?|locations|regions|suburbs|towns)\b[^\n]*\n?\W*$/i;
const BEGINS_LINE = /(?:^|\n)\W*$/;
/** What stands between two names in a row, also in "Perth CBD, Manly NSW 2095". */
const GOES_ON = /^(?:,? [A-Z]\w+)?(?: \d{4})?(?:[\s,;|•·&"'-]+|,? (?:and|or) )$/;
/** So many places in a row are a list of them, also where its heading isn't near. */
const LEAST_IN_ROW = 3;

/** In characters: what tells that a name is a place stands right beside it. */
const NEARBY = 80;

/** The suburbs that a text says the business works in. */
function suburbsIn(text: string): Said[] {
  return rowsOf(possiblePlaces(text), text).flatMap((row) => {
    const lead = leadOf(text, row[0]!);
    const isServed = SERVED.test(lead) || PLACES_ARE.test(lead);
    const isUnder = OVER_PLACES.test(lead);
    const known = row.filter(({ value }) => speaksOfPlace(value));
    const isList =
      isUnder || (known.length >= LEAST_IN_ROW && known.some(({ value }) => ONLY_PLACES.has(value)));
    return row.filter(({ value, start, end }) => {
      const behind = text.slice(end, end + NEARBY);
      if (isServed || ONLY_PLACES.has(value) || BEFORE_STATE.test(behind)) return true;
      // Those that no table has are known in a list by the others.
      if (!speaksOfPlace(value)) return isUnder && start < (known.at(-1)?.start ?? 0);
      if (isList || MOSTLY_THINGS.has(value)) return isList;
      // "Martin Plumbing" is a business, and "Plumber Martin" hardly anybody.
      return (
        NEAR.test(lead) ||
        ((value.includes(' ') || !ALSO_OTHER_THINGS.has(value)) && BEFORE_TRADE.test(behind))
      );
    });
  });
}

/** The places that a text names, and other names that may be some. */
function possiblePlaces(text: string): Said[] {
  return [...text.matchAll(NAMES)].flatMap(({ 0: written, index: end }) => {
    const places = placesAmong(written);
    const names = places.length > 0 || isThing(written) ? places : [written];
    return names.map((name) => {
      const start = text.indexOf(name, end);
      end = start + name.length;
      return { extracted: name, value: wordsInFull(name), start, end };
    });
  });
}

/** Names with nothing but signs between them. Only a row that begins its line goes on in the next one. */
function rowsOf(names: readonly Said[], text: string): Said[][] {
  const rows: Said[][] = [];
  for (const name of names) {
    const row = rows.at(-1);
    const between = text.slice(row?.at(-1)?.end, name.start);
    const isNext =
      row && GOES_ON.test(between) && (!between.includes('\n') || BEGINS_LINE.test(leadOf(text, row[0]!)));
    if (isNext) row.push(name);
    else rows.push([name]);
  }
  return rows;
}

function leadOf(text: string, { start }: Said): string {
  return text.slice(Math.max(start - NEARBY, 0), start);
}
