/*
 * Feeds pairs of small pages, one as served and one as shown, through the text reader and the
 * comparison.
 */
import { expect, test } from 'vitest';
import { readContent } from '../sources/web/read-content.ts';
import { scriptedGap } from './scripted-gap.ts';

const text = (name: string) => `<p>${Array.from({ length: 60 }, (_, at) => name + at).join(' ')}</p>`;
const read = (...parts: string[]) => readContent(parts.join(''), 'https://a.example/');
const slides = text('slide');
/**
 * Runs 58 59, 56 57, down to 0 1: every second pair of neighbours is new, but never two in a row,
 * so none counts as scripted.
 */
const shuffled = Array.from({ length: 30 }, (_, at) => `<p>slide${58 - 2 * at} slide${59 - 2 * at}</p>`);
const letters = [...'Roofs that stay dry in every storm'.repeat(4)].map((letter) => `<i>${letter}</i>`);

test.each([
  ['a slider shows its slides three times', [slides, slides, slides], null],
  ['a gallery shows its pictures in another order', shuffled, null],
  ['headings are taken apart into letters', [slides, ...letters], null],
  ['a script brings reviews', [slides, text('review')], { scripted: 60, shown: 120 }],
])('only words that its HTML lacks count as scripted where %s', (_what, shown, words) => {
  expect(scriptedGap(read(slides), read(...shown))?.words ?? null).toEqual(words);
});
