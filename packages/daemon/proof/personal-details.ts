const EMAIL = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g;
const PHONE = /(?<![\w.])(?:\+?61|\(?0\d?\)?|1[38]00)(?:[\s-]?\d){6,9}(?!\d)/g;

const STREET_TYPES =
  'st|street|rd|road|ave?|avenue|dr|drive|ct|court|pl|place|cres|crescent|cl|close|way|tce|terrace|pde|parade|' +
  'hwy|highway|lane|ln|blvd|boulevard|cct|circuit|gr|grove|esp|esplanade|loop|mews|rise';
const STREET_ADDRESS = new RegExp(
  `\\b(?:(?:unit|lot|u)\\s*)?\\d+[a-z]?(?:\\s*[/-]\\s*\\d+[a-z]?)?\\s+(?:[a-z'’-]+\\s+){1,3}(?:${STREET_TYPES})\\b\\.?`,
  'gi',
);
/** The type follows the street's name: "St" by itself can begin a suburb. */
const STREET_END = new RegExp(`(?<![a-z'’-])[a-z'’-]{2,}\\s+(?:${STREET_TYPES})\\b\\.?`, 'i');
const STATE = /^(.*[^\s,])[\s,]+(?:NSW|VIC|QLD|WA|SA|TAS|ACT|NT)\b[\s,]*(\d{4})?/i;

/** Words that make a customer an organisation, whose name can be made of any others. */
const ORGANISATION =
  /\b(?:pty|ltd|inc|co|company|services?|group|council|city|shire|school|strata|plumbing|electrical|building|homes|propert(?:y|ies)|estate|hotel|cafe|restaurant|church|club|centre|management|constructions?|the|of|and)\b|&/i;

/** A description without what could tell whose job it was, and how many such details there were. */
export function withoutPersonalDetails(
  text: string,
  customers: readonly string[],
): { text: string; removed: number } {
  const names = customers.flatMap(namesOf).map(RegExp.escape);
  const details = [EMAIL, PHONE, STREET_ADDRESS, ...names.map((name) => wholeWords(name))];
  let removed = 0;
  const clean = details.reduce((rest, detail) => {
    return rest.replace(detail, () => {
      removed += 1;
      return '[removed]';
    });
  }, text);
  return { text: clean, removed };
}

/** The suburb and postcode of an address without its street; null when they can't be told apart. */
export function suburbOf(address: string): { locality: string; postcode: string } | null {
  const [, place = '', postcode = ''] = STATE.exec(address.replaceAll('\n', ', ')) ?? [];
  const last = place.slice(place.lastIndexOf(',') + 1);
  const street = STREET_END.exec(last);
  const locality = last.slice(street ? street.index + street[0].length : 0).trim();
  return locality === '' || /\d/.test(locality) ? null : { locality, postcode };
}

/** A customer's whole name, and for a person its parts as well, since notes say "John let us in". */
function namesOf(customer: string): string[] {
  const parts = customer.split(/[\s,]+/).filter((part) => part.length > 2 && /^\p{Lu}/u.test(part));
  const isPerson = parts.length <= 3 && !ORGANISATION.test(customer);
  return customer.length > 2 ? [customer, ...(isPerson ? parts : [])] : [];
}

function wholeWords(escaped: string): RegExp {
  return new RegExp(`(?<!\\p{L})${escaped}(?!\\p{L})`, 'gu');
}
