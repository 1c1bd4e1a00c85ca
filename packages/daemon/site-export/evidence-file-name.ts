import { closeSync, openSync, readSync } from 'node:fs';
import { basename } from 'node:path';

/** How files begin, and how the names of such files end. */
const ENDINGS: readonly (readonly [start: RegExp, ending: string])[] = [
  [/^\x89PNG/, '.png'],
  [/^\xff\xd8\xff/, '.jpg'],
  [/^GIF8/, '.gif'],
  [/^RIFF.{4}WEBP/s, '.webp'],
  [/^\0\0\x01\0/, '.ico'],
  [/^%PDF/, '.pdf'],
  [/^[{[]/, '.json'],
  [/^</, '.html'],
];

/** Evidence is kept without a name, and a person opens files by how their names end. */
export function evidenceFileName(path: string): string {
  const bytes = Buffer.alloc(64);
  const file = openSync(path, 'r');
  try {
    readSync(file, bytes);
  } finally {
    closeSync(file);
  }
  const text = bytes.toString('latin1').trimStart();
  return `${basename(path)}${ENDINGS.find(([start]) => start.test(text))?.[1] ?? '.txt'}`;
}
