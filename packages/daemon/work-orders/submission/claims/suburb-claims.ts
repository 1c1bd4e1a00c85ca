import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import { comparedPlace, isPlace } from '#shared/localities/place-names.ts';
import { type Auditor, backedBy, doubted } from './auditor.ts';
import { type FactText, factTexts } from './fact-texts.ts';
import type { Grounds } from './grounds.ts';
import type { Said } from './phrases.ts';
import { isOnlyPlace, isThing, KNOWN_SUBURB, placeAmong } from './suburb-names.ts';

interface NamedPlaces extends FactText {
  cities: readonly string[];
}

export function suburbAuditor({ names, ...records }: Grounds): Auditor<Said, NamedPlaces> {
  const places = [...records.places, ...names];
  const cities = new Set(places.flatMap(citiesOf));
  return {
    category: 'suburb',
    factKeys: ['service_areas'],
    savedIn: (facts) => factTexts(facts).map((fact) => ({ ...fact, cities: citiesOf(fact.text) })),
    claimsIn: ({ text }) => suburbsIn(text),
    judge({ value }, saved) {
      // A key can name one too, as that of a branch's phone does.
      const fact = saved.find(({ key, text }) => namesPlace(text, value) || namesPlace(key, value));
      if (fact) return backedBy(fact.factKey);
      const isKnown =
        cities.has(value) ||
        saved.some((each) => each.cities.includes(value)) ||
        places.some((place) => namesPlace(place, value));
      return isKnown
        ? { status: 'verified', matchedFactKey: null, detail: 'The business is known to work there.' }
        : doubted('No recorded job does either.');
    },
    wordings: ({ extracted }) => [extracted],
    subject: () => '',
    mayBeReworded: () => true,
  };
}

/** Also "O’Connor" and "McMahons". */
const NAME_PART = "[A-Z][A-Za-z'’-]{0,30}[a-z]";
const NAME = `${NAME_PART}(?: ${NAME_PART}){0,2}`;
const NAMES = `${NAME}(?:(?:, | and | & )${NAME})*`;
/** Who or what is said to be in a place: "plumbers in", "repairs across". */
const OF_THE_TRADE =
  '[A-Za-z]{0,20}(?:er|or|ian|ist|ant|agent|service|repair|installation|job|home)s?|[Ww]ork(?:ed|ing)?|[Pp]hysios?|[Mm]echanics?|[Cc]linics?|[Ss]alons?|[Oo]ffices?|[Ff]irms?';
const SERVED = new RegExp(
  `\\b(?:[Ss]erv(?:e|es|ing|icing)|[Cc]over(?:s|ing)?|[Bb]ased in|[Ll]ocated in|(?:${OF_THE_TRADE}|[Ss]ervices?|[Rr]epairs?|[Jj]obs?|[Hh]omes?) (?:in|near|across|throughout|around)|(?:[Aa]reas|[Ss]uburbs|[Tt]owns)(?=:)):? (${NAMES})`,
  'g',
);
/** Headings leave the "in" out: "Emergency Plumber Parramatta", "Penrith Electricians". */
const TRADE =
  '(?:[A-Za-z]{1,20}(?:ers?|ors?|ians?|ists?|ants?|ing|epairs?|ervices?)|(?:[Bb]in|[Cc]afe|[Cc]linic|[Gg]ym|[Mm]echanic|[Pp]hysio|[Ss]alon|[Tt]ruck|[Vv]et)s?|[Cc]hildcare|[Cc]ontrol|[Hh]andym[ae]n|[Ss]chool|[Hh]ire|[Ss]olar|[Tt]axis?|[Ww]ash)';
/** Every trade in a text is looked behind, so the list has an end. */
const BEHIND_TRADE = new RegExp(`\\b(?=${TRADE} (${NAME}(?:(?:, | and | & )${NAME}){0,12})\\b)`, 'g');
const BEFORE_TRADE = new RegExp(`\\b(?=(${NAME}) (?:[a-z]{1,12} )?${TRADE}\\b)`, 'g');
/** Towns that are known, whatever is said to be there: "Gyms in Albury". */
const IN_TOWN = new RegExp(
  `\\b(?:[Ii]n|[Nn]ear|[Aa]cross|[Aa]round|[Tt]hroughout|(?:[Cc]ome|[Oo]ut|[Tt]ravel) to) (${NAMES})`,
  'g',
);
const WITH_STATE = new RegExp(`\\b(${NAME}),? (?:NSW|VIC|QLD|SA|WA|TAS|ACT|NT)\\b`, 'g');
const IN_DATA = /"?(?:addressLocality|areaServed)"?\s*[:=]\s*(\[[^[\]]*\]|"[^"]+")/g;
const NO_SUBURB =
  /^(?:(?:(?:South|Western) )?Australia|New South Wales|Northern Territory|Queensland|Tasmania|Victoria$|Google|Licen[cs]e|Licensed|January|February|March|April|May|June|July|August|September|October|November|December|(?:Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day|The|Our|Your|Every|All)\b/;

/** Headings write these with a capital letter too: "Serving Fremantle Since 2001", "Plumbers in Perth Metro". */
const AFTER_NAME =
  / (?:Since|With|For|From|Who|At|By|On|To|In|Now|Today|Daily|Right|Near|Via|First|Metro|Metropolitan)\b.*$/;

/**
 * The suburbs that a text says the business works in. The table has those of the larger cities; others are told by what
 * is said of them.
 */
function suburbsIn(text: string): Said[] {
  const besideTrades = [
    ...besideTrade(text, BEHIND_TRADE, 'start'),
    ...besideTrade(text, BEFORE_TRADE, 'end'),
    ...besideTrade(text, IN_TOWN, 'start'),
  ];
  const told = [SERVED, WITH_STATE, IN_DATA, KNOWN_SUBURB].flatMap((pattern) =>
    [...text.matchAll(pattern)].flatMap((found) =>
      found[1]!
        .split(/,|&|\band\b/)
        .map((name) =>
          name
            .replaceAll(/["[\]]/g, '')
            .replace(AFTER_NAME, '')
            .replace(/^\s*Greater /, '')
            .trim(),
        )
        .filter((name) => /^[A-Z]/.test(name) && !NO_SUBURB.test(name))
        .filter((name) => pattern !== SERVED || !isThing(name))
        .map((name) => placeAt(found, name)),
    ),
  );
  return [...told, ...besideTrades, ...listed(text)];
}

/** "Areas we service", and the names of such lists in data. */
const OVER_PLACES = /(?:areas|locations|regions|suburbs|towns|service_?\s?area)\b/i;
/** So many places in a row are a list of them, also where its heading isn't near. */
const LEAST_IN_ROW = 3;
const IS_NAME = new RegExp(`^${NAME}$`);

/** The places of a list, a line each or with commas. */
function listed(text: string): Said[] {
  const places: Said[] = [];
  let heading = '';
  let row: Said[] = [];
  let unknown: Said[] = [];
  const endRow = () => {
    const isList = row.length >= LEAST_IN_ROW && row.some(({ value }) => isOnlyPlace(value));
    if (isList || OVER_PLACES.test(heading))
      places.push(...row.filter(({ extracted }) => /^[A-Z]/.test(extracted)));
    [row, unknown] = [[], []];
  };
  for (const found of text.replaceAll(/\band\b/g, ',  ').matchAll(/[^\n,.;:|•·&"'[\]]+/g)) {
    const [written] = found;
    // "- Manly NSW 2095" is a place, and a sentence is none.
    const isShort = written.length < 80;
    const name = isShort
      ? written.replace(/^\W+/, '').replace(/(?: [A-Z]{2,3})?(?: \d{4})?\W*$/, '')
      : written;
    if (name === '') continue;
    const place = placeAt(found, name);
    if (isPlace(name)) {
      row.push(...unknown, place);
      unknown = [];
    } else if (OVER_PLACES.test(heading) && IS_NAME.test(name) && !NO_SUBURB.test(name) && !isThing(name)) {
      // The smaller ones are known by those around them.
      unknown.push(place);
    } else {
      endRow();
      heading = name;
    }
  }
  endRow();
  return places;
}

function placeAt({ 0: written, index: start }: RegExpExecArray, name: string): Said {
  return { extracted: name, value: comparedPlace(name), start, end: start + written.length };
}

function besideTrade(text: string, pattern: RegExp, at: 'start' | 'end'): Said[] {
  return [...text.matchAll(pattern)].flatMap((found) =>
    found[1]!.split(/, | and | & /).flatMap((words) => {
      const place = placeAmong(words.replace(/ (?:Emergency|Local)$/i, '').split(' '), at);
      return place ? placeAt(found, place) : [];
    }),
  );
}

/** These make another suburb of one: East Fremantle isn't Fremantle. */
const BEFORE = '(?:north|south|east|west|upper|lower|new|mount|port|point|lake)';
const AFTER =
  '(?:north|south|east|west|beach|creek|downs|gardens|grove|heights|hill|hills|lakes|park|point|springs|vale|valley)';

const DENIES = /\b(?:no(?!\.? ?\d| (?:charge|fee|cost))|not|never|except|excluding|outside)\b|n['’]t\b/i;

/** Whether a record that names places, as in a list or an address, names this one. */
function namesPlace(record: string, claimed: string): boolean {
  return (
    record
      .split(/(?<=\.)\s/)
      .filter((sentence) => !DENIES.test(sentence))
      // Commas part "Perth, North Fremantle", and a colon "Inner West: Newtown".
      .flatMap((sentence) => sentence.split(/[,;:/&\n]|\band\b/))
      .some((part) =>
        new RegExp(`(?<!\\b${BEFORE} )\\b${claimed}\\b(?! ${AFTER}\\b)`).test(comparedPlace(part)),
      )
  );
}

/** The cities that the places in a record are suburbs of: who works in Fremantle works in Perth. */
function citiesOf(record: string): string[] {
  const suburbs = AU_LOCALITIES.filter(
    ({ name }) => record.includes(name) && namesPlace(record, comparedPlace(name)),
  );
  return [...new Set(suburbs.map(({ metro }) => comparedPlace(metro)))];
}
