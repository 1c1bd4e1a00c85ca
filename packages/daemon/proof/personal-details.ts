import { isPlace } from '#gsc-segments/place-names.ts';
import { replaceNames } from './replace-names.ts';
import { ONLY_STREETS, REMOVED, TELLING_WORDS } from './telling-words.ts';

const EMAIL = /(?<![\p{L}\d._%+'-])[\p{L}\d._%+'-]+\s?@\s?[\p{L}\d-]+(?:\.[\p{L}\d-]+)*\.\p{L}{2,}/gu;

const GAP = String.raw`[\s.()/\u2010-\u2015-]{0,3}`;
const PHONE = new RegExp(
  String.raw`(?<!\d|\d\.)(?!\d{1,2}([./-])\d{1,2}\1(?:19|20)\d\d(?!\d))(?:` +
    [
      String.raw`\+\d(?:${GAP}\d){7,13}`,
      String.raw`(?:00(?:11)?${GAP})?61${GAP}[2-578](?:${GAP}\d){8}`,
      // A mobile number whose 0 a spreadsheet has dropped.
      String.raw`4\d{8}`,
      String.raw`\(?0${GAP}[2-578](?:${GAP}\d){7,9}`,
      String.raw`1[38]00(?:${GAP}\d){6}`,
      // Landlines are often written without their area code.
      String.raw`[2-9]\d{3}[\s.-]?\d{4}`,
    ].join('|') +
    String.raw`)(?!\d)`,
  'g',
);

/** None of these is also part of a suburb's name, as Grove and Close are. */
const ROADS = `${ONLY_STREETS}|street|road|drive|dr|cresc|highway|boulevard|cct|circuit|ct|crt|court|ln`;
const STREET_TYPES = `st|av|${ROADS}|pl|place|cr|cl|close|way|terrace|parade|lane|gr|grove|esp|esplanade|loop|mews|rise|parkway|pkwy|quay`;
const STREET_NAME = String.raw`(?:(?!(?:in|on|of|and|to|for|by|at|with|x|mm?)\b)[\p{L}'’-]+\s+){1,3}`;
const NUMBERED_STREET = String.raw`\b(?:(?:unit|lot|shop|u)\s*)?\d+[a-z]?(?:\s*[/-]\s*\d+[a-z]?)?,?\s+${STREET_NAME}(?:${STREET_TYPES})\b\.?`;
const STREET_ADDRESS = new RegExp(String.raw`${NUMBERED_STREET}|\bp\.?\s*o\.?\s*box\s*\d+`, 'giu');
/** The type follows the street's name: "St" by itself can begin a suburb, also after "East". */
const STREET = new RegExp(
  String.raw`${NUMBERED_STREET}|(?<![\p{L}'’-])(?!(?:north|south|east|west)\s+st\b)[\p{L}'’-]{2,}\s+(?:st|${ROADS})\b\.?`,
  'iu',
);
const STATE =
  /^(.*[^\s,])[\s,]+(?:NSW|VIC|QLD|WA|SA|TAS|ACT|NT|(?:New South Wales|Victoria|Queensland|(?:South|Western) Australia|Tasmania|Northern Territory)(?=[\s,]*(?:\d{4})?$))\b[\s,.]*(\d{4})?/i;
const POSTCODE = /^(.*[^\s,])[\s,]+(?:(\d{4})|Australia)$/i;

/** Stands for what was removed until all is, since it is part of no word. */
const GONE = '\uE000';

/** A description without what could tell whose job it was, and how many such details there were. */
export function withoutPersonalDetails(
  text: string,
  customers: readonly string[],
): { text: string; removed: number } {
  const withoutPlaces = [EMAIL, PHONE, STREET_ADDRESS].reduce(
    (rest, detail) => rest.replace(detail, GONE),
    text,
  );
  const clean = replaceNames(withoutPlaces, customers, GONE);
  return { text: clean.replaceAll(GONE, REMOVED), removed: clean.split(GONE).length - 1 };
}

/**
 * The suburb and postcode of an address. No list has all suburbs, so what is written like one after a street is one too,
 * unless it is a customer or tells where the key is.
 */
export function suburbOf(address: string, customers: readonly string[]): ReturnType<typeof suburbIn> {
  const place = suburbIn(address);
  if (!place || STATE.test(inOneLine(address)) || isPlace(place.locality)) return place;
  const isLikeOne = STREET.test(address) && /^(?:\p{Lu}[\p{L}'’-]*\s?)+$/u.test(place.locality);
  const isCustomer = customers.length === 0 || withoutPersonalDetails(place.locality, customers).removed > 0;
  return isLikeOne && !isCustomer && !TELLING_WORDS.test(place.locality) ? place : null;
}

/** The same of a column of suburbs, some perhaps with their street. */
export function suburbIn(text: string): { locality: string; postcode: string } | null {
  const line = inOneLine(text);
  const [, place = line, postcode = ''] = STATE.exec(line) ?? POSTCODE.exec(line) ?? [];
  const last = place.slice(place.lastIndexOf(',') + 1);
  const street = STREET.exec(last);
  const end = street ? street.index + street[0].length : 0;
  // "9 The Esplanade St Kilda" is in no "Kilda".
  const saint = last.slice(Math.max(end - 2, 0)).trim();
  const locality = /^st\s/i.test(saint) && isPlace(saint) ? saint : last.slice(end).trim();
  return locality === '' || /\d/.test(locality) ? null : { locality, postcode };
}

function inOneLine(address: string): string {
  return address.trim().replaceAll('\n', ', ');
}
