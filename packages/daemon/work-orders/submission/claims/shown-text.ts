/** Ends of what a reader takes for one piece. */
const PIECE_END =
  /<\/?(?:p|li|tr|h[1-6]|div|section|article|ul|ol|table|header|footer|nav|dl|title)\b[^<>]*>|<br\b[^<>]*>|<\/dd\b[^<>]*>/gi;
const CELL_END = /<\/(?:td|th|dt|label|button)\b[^<>]*>/gi;
/** What stands in these is for programs. */
const FOR_PROGRAMS =
  /\s(?:class|className|id|style|src|srcset|rel|target|data-[\w-]+)=(?:"[^"]*"|'[^']*'|\{[^{}]*\})/g;

/** A text as a reader sees it, and what its tags hold besides, such as descriptions and phone links. */
export function shownTexts(text: string): string[] {
  const plain = plainText(text).replaceAll(/[\u00AD\u200B-\u200D\u2060\uFEFF]/g, '');
  const tags = plain.match(/<[^<>]*>/g)?.map((tag) => tag.replaceAll(FOR_PROGRAMS, '')) ?? [];
  const seen = plain
    .replaceAll(PIECE_END, '\n')
    .replaceAll(CELL_END, ' ')
    .replaceAll(/<[^<>]*>/g, '')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .join('\n');
  return [
    withCharacters(seen),
    withCharacters(tags.filter((tag) => /\d|(?:content|alt|title|label)=/i.test(tag)).join('\n')),
  ].filter((each) => each !== '');
}

/** With those that are written as their name or number. */
function withCharacters(text: string): string {
  return text
    .replaceAll(/&(nbsp|[nm]dash|amp|middot|bull|rsquo);/g, (_, name: string) => NAMED[name]!)
    .replaceAll(/&#(?:x([\da-f]{1,5})|(\d{1,6}));/gi, (_, hex?: string, decimal?: string) =>
      plainText(String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal))),
    );
}

const NAMED: Readonly<Record<string, string>> = {
  nbsp: ' ',
  ndash: '-',
  mdash: '-',
  amp: '&',
  middot: '·',
  bull: '•',
  rsquo: "'",
};

/** Numbers are often set with hyphens that don't break, or with longer dashes. */
function plainText(text: string): string {
  return text.normalize('NFKC').replaceAll(/[\u2010-\u2015\u2212]/g, '-');
}
