import { expect, test } from 'vitest';
import { readContent } from '../sources/web/read-content.ts';
import { scriptedGap } from './scripted-gap.ts';

const text = (name: string) => `<p>${Array.from({ length: 60 }, (_, at) => name + at).join(' ')}</p>`;
const read = (...parts: string[]) => readContent(parts.join(''), 'https://a.example/');
const slides = text('slide');
const letters = [...'Roofs that stay dry in every storm'.repeat(4)].map((letter) => `<i>${letter}</i>`);

test.each([
  ['a slider shows its slides three times', [slides, slides, slides], null],
  ['headings are taken apart into letters', [slides, ...letters], null],
  ['a script brings reviews', [slides, text('review')], { scripted: 60, shown: 120 }],
])('where %s, the words that its HTML lacks are %j', (_what, shown, words) => {
  expect(scriptedGap(read(slides), read(...shown))?.words ?? null).toEqual(words);
});
