/*
 * Checks which steps follow from a set of facts, and then two properties of the finished page:
 * foreign text is escaped, and a failing page gets no praise. The cases start from one sound set
 * of facts that leads to no step and replace single fields of it, so whatever step appears comes
 * from the change. That spread is shallow, so a case that alters the home page has to spread the
 * page as well.
 */
import { expect, test } from 'vitest';
import { pitchDocument } from './pitch-document.ts';
import type { PitchedMap, PitchedPage, PitchFacts } from './pitch-facts.ts';
import { pitchFindings } from './pitch-findings.ts';

const page: PitchedPage = {
  httpStatus: 200,
  title: 'Bricklayer in Highton',
  h1: 'Walls that stand',
  isSecure: true,
  isUnlisted: false,
  saysTrade: true,
  saysPlace: true,
};
/**
 * In this grid of five by five, index 2 is the middle of the north edge and index 14 (row 2,
 * column 4) the middle of the east edge. They hold null and 10, which both count as far down; the
 * 9 everywhere else is just short of it, so Mount Duneed gets no step.
 */
const map: PitchedMap = {
  search: 'bricklayer',
  size: 5,
  radiusKm: 10,
  ranks: Array.from({ length: 25 }, (_, at) => (at === 2 ? null : at === 14 ? 10 : 9)),
  edges: { north: 'Corio', east: 'Newcomb', south: 'Mount Duneed', west: null },
};
const sound: PitchFacts = {
  name: 'Dunmorrow Bricklaying',
  domain: 'dunmorrow.example',
  trade: 'Bricklaying',
  locality: 'Highton, VIC 3216',
  suburb: 'Highton',
  lookedOn: '2026-12-08',
  page,
  mayGoogleRead: true,
  phone: { seconds: 2.5, seenBy: 'test' },
  map: null,
  searches: [],
  answers: { checked: 0, present: null, cited: null },
};

test.each<[what: string, facts: Partial<PitchFacts>, steps: string[]]>([
  ['nothing to better', {}, []],
  ['nothing known', { page: null, phone: null, mayGoogleRead: null }, []],
  [
    'a title without the suburb',
    { page: { ...page, saysPlace: false } },
    ['A home page title that says “Highton”.'],
  ],
  [
    'no title and no heading',
    { page: { ...page, title: null, h1: null, saysTrade: false, saysPlace: false } },
    ['A home page title that says “Bricklaying” and “Highton”.', 'A heading marked as the main one.'],
  ],
  [
    'an error, whose title is nobody’s',
    { page: { ...page, httpStatus: 503, title: null, saysTrade: false } },
    ['A home page that opens without an error.'],
  ],
  [
    'a slow page that Google may not read',
    { phone: { seconds: 2.6, seenBy: 'visitors' }, mayGoogleRead: false },
    ['Let Google read your home page.', 'A home page that shows within 2.5 seconds on a phone.'],
  ],
  ['suburbs where nobody finds the business', { map }, ['A page each for Corio and Newcomb.']],
])('what follows from %s', (_what, facts, steps) => {
  // Compares the whole list, so an extra step or a changed order fails too.
  expect(pitchFindings({ ...sound, ...facts }).map(({ step }) => step)).toEqual(steps);
});

test('what a stranger wrote on a page stays text', () => {
  const name = '<script>alert(1)</script>';
  const facts = { ...sound, name, trade: name, suburb: name, map, page: { ...page, title: name } };
  const written = pitchDocument(facts, null, '');
  expect(written).not.toContain('<script');
  expect(written).toContain('&lt;script&gt;');
});

test('nothing is said to be fine about a page that answers with an error', () => {
  // Without a map the results get a section of their own, the one place where the sentence about
  // nothing standing in the way can appear. Just the status differs between the two pages.
  const written = (httpStatus: number) =>
    pitchDocument({ ...sound, page: { ...page, httpStatus, title: null } }, null, '');
  expect(written(200)).toContain('Nothing stands in the way there.');
  expect(written(503)).toContain('answers with an error (HTTP 503)');
  expect(written(503)).not.toContain('Nothing stands in the way there.');
});
