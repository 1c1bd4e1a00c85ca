const WORD = /[\p{L}\p{M}]+(?:['’-][\p{L}\p{M}]+)*/gu;

/** Words that make a customer an organisation, whose name can be made of any others. */
const ORGANISATION = new Set(
  `pty ltd inc co company service services group council city shire school strata plumbing electrical building homes
   property properties estate hotel cafe restaurant church club centre center management construction constructions
   trust association body corporate bakery clinic pharmacy motel college university hospital`.split(/\s+/),
);
/** Titles and small words that stand beside names without being one. */
const AROUND_NAMES = new Set('mr mrs ms miss dr prof and or the of no not c o attn family'.split(' '));
/** Words in every description that are somebody's name too. */
const EVERYDAY = new Set(
  'to an do no so my at be by as is it in on up us we go he if me am for are has had was not but all any can our out new old off'.split(
    ' ',
  ),
);

const PLAIN_LETTERS: Readonly<Record<string, string>> = { đ: 'd', ø: 'o', ł: 'l', ß: 'ss', æ: 'ae' };

/** Replaces the names of customers, in whatever way they are written: whole, and for a person each part as well. */
export function replaceNames(text: string, customers: readonly string[], replacement: string): string {
  const whole = customers
    .map((customer) => customer.trim())
    .filter((customer) => customer.length > 1 && !EVERYDAY.has(customer.toLowerCase()));
  const persons = new Set<string>();
  const organisations = new Set<string>();
  // "John Smith (Smith Homes)" are a person and an organisation.
  for (const party of customers.flatMap((customer) => customer.split(/[(),;&/|]|\s-\s/))) {
    const words = (party.match(WORD) ?? []).flatMap(spellings);
    const names = words.filter(
      (word) => word.length > 1 && !AROUND_NAMES.has(word) && !ORGANISATION.has(word),
    );
    const isPerson = words.includes('family') || !words.some((word) => ORGANISATION.has(word));
    for (const name of names) (isPerson ? persons : organisations).add(name);
  }
  const isName = (word: string, at: number, rest: string) => {
    const isCapital = /^\p{Lu}/u.test(word);
    // "to - hot water" is how somebody in a hurry writes of Kim To.
    const isTitle = /^\s*[:-]/.test(rest.slice(at + word.length));
    return spellings(word).some((each) => {
      const isPerson = persons.has(each) && (isCapital || isTitle || !EVERYDAY.has(each));
      return isPerson || (isCapital && organisations.has(each));
    });
  };
  return whole
    .reduce((rest, name) => replaceWhole(rest, name, replacement), text)
    .replace(WORD, (word, at, rest) => (isName(word, at, rest) ? replacement : word));
}

/**
 * A word in small letters without accents: as it is, without a last "s", and each side of a hyphen, or of a capital
 * within, since "JSmith" is how some write of John Smith.
 */
function spellings(word: string): string[] {
  const plain = word
    .replaceAll(/['’]/g, '')
    .replaceAll(/(?<=\p{L})(?=\p{Lu}\p{Ll})/gu, '-')
    .toLowerCase()
    .normalize('NFD')
    .replaceAll(/\p{M}/gu, '')
    .replaceAll(/[đøłßæ]/g, (letter) => PLAIN_LETTERS[letter]!);
  const parts = plain.includes('-') ? [plain.replaceAll('-', ''), ...plain.split('-')] : [plain];
  return parts.flatMap((part) =>
    part.length > 2 && part.endsWith('s') ? [part, part.slice(0, -1)] : [part],
  );
}

function replaceWhole(text: string, name: string, replacement: string): string {
  const words = name.split(/\s+/);
  // Making a pattern takes longer than everything else here, and most descriptions name nobody.
  if (!text.toLowerCase().includes(words[0]!.toLowerCase())) return text;
  const pattern = new RegExp(words.map(RegExp.escape).join(String.raw`\s+`), 'gi');
  // Scripts without capitals may write words without blanks.
  const standsAlone = !/\p{Lo}/u.test(name);
  return text.replace(pattern, (found, at: number) => {
    const around = text.slice(Math.max(at - 1, 0), at) + text.slice(at + found.length, at + found.length + 1);
    return standsAlone && /\p{L}/u.test(around) ? found : replacement;
  });
}
