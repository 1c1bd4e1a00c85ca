import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import CHARACTERS from '@fontsource/inter/unicode.json' with { type: 'json' };

type Alphabet = keyof typeof CHARACTERS;

/** Those that papers are set in. The variable font would be printed as drawings, of which no text can be copied. */
const WEIGHTS = [400, 500, 600];
/** Each has files of its own. Some share characters: those that come first are smaller, or needed anyway. */
const ALPHABETS: readonly Alphabet[] = [
  'latin',
  'vietnamese',
  'latin-ext',
  'greek',
  'greek-ext',
  'cyrillic',
  'cyrillic-ext',
];

const { resolve } = createRequire(import.meta.url);
const rules = new Map<Alphabet, string>();

/** The style rules that bring a paper the fonts for what is written on it. They are read when first needed. */
export function paperFonts(...content: unknown[]): string {
  let text = JSON.stringify(content);
  return ALPHABETS.map((alphabet) => {
    const others = text.replaceAll(charactersOf(alphabet), '');
    if (others === text) return '';
    text = others;
    return rules.getOrInsertComputed(alphabet, fontFaces);
  }).join('');
}

/** From "U+0131,U+0152-0153" */
function charactersOf(alphabet: Alphabet): RegExp {
  const ranges = CHARACTERS[alphabet].replaceAll(',', '').replaceAll(/(?:U\+|(?<=-))([\dA-F]+)/g, '\\u{$1}');
  return new RegExp(`[${ranges}]+`, 'gu');
}

function fontFaces(alphabet: Alphabet): string {
  return WEIGHTS.map((weight) => {
    const file = resolve(`@fontsource/inter/files/inter-${alphabet}-${weight}-normal.woff2`);
    const font = readFileSync(file, 'base64');
    return `@font-face{font-family:"Inter Report";font-weight:${weight};src:url(data:font/woff2;base64,${font}) format("woff2");unicode-range:${CHARACTERS[alphabet]}}\n`;
  }).join('');
}
