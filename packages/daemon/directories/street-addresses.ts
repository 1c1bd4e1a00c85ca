/** Each spelling with the one that it is compared by. "St" is a street or a saint, so both are. */
const SHORT: Readonly<Record<string, string>> = {
  ...{ street: 'st', saint: 'st', road: 'rd', avenue: 'ave', av: 'ave', drive: 'dr', drv: 'dr' },
  ...{ court: 'ct', crt: 'ct', crescent: 'cres', cr: 'cres', highway: 'hwy', parade: 'pde', place: 'pl' },
  ...{ terrace: 'tce', ter: 'tce', lane: 'ln', la: 'ln', boulevard: 'blvd', bvd: 'blvd', boulevarde: 'blvd' },
  ...{ close: 'cl', circuit: 'cct', crct: 'cct', grove: 'gr', gve: 'gr', esplanade: 'esp', square: 'sq' },
  ...{ parkway: 'pkwy', pwy: 'pkwy', quay: 'qy', mount: 'mt', north: 'n', nth: 'n', south: 's', sth: 's' },
  ...{ east: 'e', west: 'w', victoria: 'vic', queensland: 'qld', tasmania: 'tas' },
};
const PLAIN_TYPES = 'st|rd|ave|cres|hwy|pde|tce|ln|blvd|cct|gr|pkwy|qy|mews|arcade';
/** In small letters, these are mostly everyday words: "1 happy place", "20 min drive". */
const EVERYDAY_TYPES = 'way|pl|dr|cl|ct|walk|rise|loop|sq|mall|esp';
const TYPES = `${PLAIN_TYPES}|${EVERYDAY_TYPES}`;
const STATES = 'nsw|vic|qld|sa|wa|tas|act|nt';
const STREET = new RegExp(String.raw`(?<!\S)\d+[a-z]? (?:[a-z]+ ){1,4}?(?:${TYPES})(?!\S)`, 'g');
/** What is counted in a text, and how its sentences go on: "12 Reviews St Kilda" and "5 stars all the way" are no streets. */
const NO_NAME =
  '(?:(?<= 7 )days|reviews?|ratings|photos|stars|hours?|hrs?|minutes?|mins?|years?|all the|at|from|in|my|on|our|to|up|your) ';
const IN_CAPITALS = `(?:(?!(?i:${NO_NAME}))[A-Z]+ (?:of )?){1,4}?(?i:${TYPES})`;
/** Of everyday words, only a state and postcode behind them tell that they are an address. */
const WITH_POSTCODE = String.raw`(?= (?:\S+ ){1,3}?(?i:${STATES}) \d{4})`;
const IN_SMALL_LETTERS = `(?:(?!(?:the|of) |${NO_NAME})[a-z]+ ){1,2}?(?:${PLAIN_TYPES}|(?:${EVERYDAY_TYPES})${WITH_POSTCODE})`;
const WRITTEN_STREET = new RegExp(String.raw`(?<!\S)\d+[a-z]? (?:${IN_CAPITALS}|${IN_SMALL_LETTERS})(?!\S)`);
const STATE_AND_CODE = new RegExp(String.raw`^(?: \S+){0,6}? (?:${STATES}|postalcode) (\d{4})(?!\S)`);

/** Whether a text has an address: its street and number, and no other postcode behind them. Units are often left out. */
export function hasAddress(text: string, address: string): boolean {
  const street = streetOf(address);
  if (!street) return false;
  const postcode = /\b(\d{4})\s*(?:,?\s*australia)?\W*$/i.exec(address)?.[1];
  const words = comparable(text);
  for (let at = words.indexOf(` ${street} `); at >= 0; at = words.indexOf(` ${street} `, at + 1)) {
    const there = STATE_AND_CODE.exec(words.slice(at + street.length + 1, at + street.length + 100))?.[1];
    if (!postcode || !there || there === postcode) return true;
  }
  return false;
}

/** Whether a text has any street with a number. */
export function hasAnyAddress(text: string): boolean {
  return WRITTEN_STREET.test(shortWords(text));
}

/** "12 high st" of "Shop 3/12-14 High Street, Belmont VIC 3216"; null where no number stands before a name. */
function streetOf(address: string): string | null {
  const streets = comparable(address).match(STREET);
  if (streets) return streets.at(-1)!;
  // Some streets are of no type, as Broadway is.
  const line = address.split(/[,\n]/).find((part) => /\d[a-z]?\s+[a-z]{3}/i.test(part));
  return /\d+[a-z]?(?: [a-z]+)+$/.exec(comparable(line ?? '').trim())?.[0] ?? null;
}

function comparable(text: string): string {
  return shortWords(text).toLowerCase();
}

/** Those that begin with a capital are in capitals. */
function shortWords(text: string): string {
  const words = text
    .replaceAll(/['’]/g, '')
    // The first of several house numbers.
    .replaceAll(/(?<!\d)(\d+[a-z]?)\s?[-\u2010-\u2015]\s?\d+[a-z]?(?=\s+[a-z])/gi, '$1')
    .split(/[^a-z\d]+/i)
    .map((word) => {
      const small = word.toLowerCase();
      const short = Object.hasOwn(SHORT, small) ? SHORT[small]! : small;
      return /^[A-Z]/.test(word) ? short.toUpperCase() : short;
    });
  return ` ${words.join(' ')} `;
}
