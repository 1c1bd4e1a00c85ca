/** Each spelling with the one that it is compared by. "St" is a street or a saint, so both are. */
const SHORT: Readonly<Record<string, string>> = {
  ...{ street: 'st', saint: 'st', road: 'rd', avenue: 'ave', av: 'ave', drive: 'dr', drv: 'dr' },
  ...{ court: 'ct', crt: 'ct', crescent: 'cres', cr: 'cres', highway: 'hwy', parade: 'pde', place: 'pl' },
  ...{ terrace: 'tce', ter: 'tce', lane: 'ln', la: 'ln', boulevard: 'blvd', bvd: 'blvd', boulevarde: 'blvd' },
  ...{ close: 'cl', circuit: 'cct', crct: 'cct', grove: 'gr', gve: 'gr', esplanade: 'esp', square: 'sq' },
  ...{ parkway: 'pkwy', pwy: 'pkwy', quay: 'qy', mount: 'mt', north: 'n', nth: 'n', south: 's', sth: 's' },
  ...{ east: 'e', west: 'w', victoria: 'vic', queensland: 'qld', tasmania: 'tas' },
};
const TYPES =
  'st|rd|ave|dr|ct|cres|hwy|pde|pl|tce|ln|blvd|cl|cct|gr|esp|sq|pkwy|qy|way|loop|rise|mews|walk|arcade|mall';
const STREET = new RegExp(String.raw`(?<!\S)\d+[a-z]? (?:[a-z]+ ){1,4}?(?:${TYPES})(?!\S)`, 'g');
const STATE_AND_CODE = /^(?: \S+){0,6}? (?:nsw|vic|qld|sa|wa|tas|act|nt|postalcode) (\d{4})(?!\S)/;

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
  STREET.lastIndex = 0;
  return STREET.test(comparable(text));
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
  const words = text
    .toLowerCase()
    .replaceAll(/['’]/g, '')
    // The first of several house numbers.
    .replaceAll(/(?<!\d)(\d+[a-z]?)\s?[-\u2010-\u2015]\s?\d+[a-z]?(?=\s+[a-z])/g, '$1')
    .split(/[^a-z\d]+/);
  return ` ${words.map((word) => SHORT[word] ?? word).join(' ')} `;
}
