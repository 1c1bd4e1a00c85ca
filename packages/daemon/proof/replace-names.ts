const WORD = /[\p{L}\p{M}]+(?:['’-][\p{L}\p{M}]+)*/gu;

/** Words that make a customer an organisation, whose name can be made of any others. */
const ORGANISATION = new Set(
  `pty ltd inc co company service services group council city shire school strata plumbing electrical building homes
   property properties estate hotel cafe restaurant church club centre center management construction constructions
   trust association body corporate bakery clinic pharmacy motel college university hospital`.split(/\s+/),
);
/** Titles and small words that stand beside names without being one. */
const AROUND_NAMES = new Set('mr mrs ms miss dr prof and or the of c o attn'.split(' '));
/** Words in every description that are somebody's name too. */
const EVERYDAY = new Set(
  'to an do no so my at be by as is it in on up us we go he if me am for are has had was not but all any can our out new old off'.split(
    ' ',
  ),
);

/** Replaces the names of customers, in whatever way they are written: whole, and for a person each part as well. */
export function replaceNames(text: string, customers: readonly string[], replacement: string): string {
  const whole = customers.map((customer) => customer.trim()).filter((customer) => customer.length > 1);
  const persons = new Set<string>();
  const organisations = new Set<string>();
  for (const customer of whole) {
    const words = (customer.match(WORD) ?? []).flatMap(spellings);
    const names = words.filter(
      (word) => word.length > 1 && !AROUND_NAMES.has(word) && !ORGANISATION.has(word),
    );
    const isPerson = !words.some((word) => ORGANISATION.has(word));
    for (const name of names) (isPerson ? persons : organisations).add(name);
  }
  const isName = (word: string) => {
    const isCapital = /^\p{Lu}/u.test(word);
    return spellings(word).some((each) => {
      return (
        (persons.has(each) && (isCapital || !EVERYDAY.has(each))) || (isCapital && organisations.has(each))
      );
    });
  };
  return whole
    .reduce((rest, name) => rest.replace(phrase(name), replacement), text)
    .replace(WORD, (word) => (isName(word) ? replacement : word));
}

/** A word in small letters without accents: as it is, without a last "s", and each side of a hyphen. */
function spellings(word: string): string[] {
  const plain = word
    .normalize('NFD')
    .replaceAll(/[\p{M}'’]/gu, '')
    .toLowerCase();
  const parts = plain.includes('-') ? [plain.replaceAll('-', ''), ...plain.split('-')] : [plain];
  return parts.flatMap((part) =>
    part.length > 2 && part.endsWith('s') ? [part, part.slice(0, -1)] : [part],
  );
}

/** Scripts without capitals may write words without blanks. */
function phrase(name: string): RegExp {
  const words = name.split(/\s+/).map(RegExp.escape).join(String.raw`\s+`);
  return new RegExp(/\p{Lo}/u.test(name) ? words : `(?<![\\p{L}\\p{M}])${words}(?![\\p{L}\\p{M}])`, 'giu');
}
