import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

/** Those that papers are set in. The variable font would be printed as drawings, of which no text can be copied. */
const WEIGHTS = [400, 500, 600];

const { resolve } = createRequire(import.meta.url);
let rules: string | undefined;

/** The style rules that bring a paper its fonts. They are read when the first paper is made. */
export function paperFonts(): string {
  rules ??= WEIGHTS.map(fontFace).join('');
  return rules;
}

function fontFace(weight: number): string {
  const font = readFileSync(resolve(`@fontsource/inter/files/inter-latin-${weight}-normal.woff2`), 'base64');
  return `@font-face{font-family:"Inter Report";font-weight:${weight};src:url(data:font/woff2;base64,${font}) format("woff2")}\n`;
}
