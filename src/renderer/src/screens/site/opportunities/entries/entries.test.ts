/*
 * Checks how opportunities become drafts, how they are filtered by words, and how long a page is
 * held. Three small records, one of each kind, serve all the tests, which spread changes over
 * copies and leave the records as they are.
 */
import { expect, test } from 'vitest';
import type { CannibalisationPair, HealthFinding, QuickWin } from '#bridge/records/site-opportunities.ts';
import { buildDraftFromInspectable } from './build-draft.ts';
import { filterOpportunities } from './filter-opportunities.ts';
import { type Inspectable, inspectableList, opportunityHold } from './inspectable.ts';

/**
 * The casts let these records carry just the fields that the tests need. The position has two
 * decimals so that rounding to 13.1 shows in the rationale.
 */
const win = {
  id: 'w',
  query: 'Gas Plumber',
  pageUrl: 'https://acme.example/gas',
  impressions: 12_500,
  position: 13.08,
  estimatedAdditionalClicks: { low: 6, high: 14, basis: 'mixed' },
  targetPositionBest: 1,
  targetPositionWorst: 3,
  frozenUntil: null,
} as QuickWin;
/**
 * "gas" occurs in the last of the competing pages and nowhere else in this pair, which the test of
 * the filter relies on.
 */
const pair = {
  id: 'p',
  query: 'drains',
  primaryUrl: 'https://acme.example/drains',
  competingUrl: 'https://acme.example/blocked',
  competingUrls: ['https://acme.example/blocked', 'https://acme.example/old-gas'],
  recommendation: 'Keep the first page.',
} as CannibalisationPair;
/**
 * Has no address of its own, so its draft has to fall back on the site's.
 */
const finding = {
  id: 'f',
  title: 'No sitemap',
  url: null,
  detail: 'It is gone.',
  category: 'x',
} as HealthFinding;

// Each row gives a name, an entry, the site's address and the part of the draft that matters for
// that case.
test.each<[string, Inspectable, string | null, object]>([
  [
    'a quick win',
    { kind: 'quick_win', item: win },
    null,
    {
      kind: 'page_refresh',
      title: 'Refresh "Gas Plumber" landing page',
      rationale:
        "Position 13.1 with 12500 impressions (est. +6 to 14 clicks/month at positions 1-3, partly from this site's click-through rates).",
    },
  ],
  [
    'a quick win that little is known of',
    { kind: 'quick_win', item: { ...win, position: null, estimatedAdditionalClicks: null } },
    null,
    { rationale: 'Position unknown with 12500 impressions.' },
  ],
  [
    'a pair',
    { kind: 'cannibalisation', item: pair },
    null,
    { title: 'Consolidate cannibalisation for "drains"', targetUrl: pair.primaryUrl },
  ],
  [
    'a finding',
    { kind: 'finding', item: finding },
    'https://acme.example',
    { targetUrl: 'https://acme.example' },
  ],
  ['a finding on a site without an address', { kind: 'finding', item: finding }, null, { targetUrl: '/' }],
])('%s becomes a draft', (_, entry, siteUrl, draft) => {
  // Compares only the fields that a row lists, so a row about the target says nothing of the
  // title.
  expect(buildDraftFromInspectable(entry, siteUrl)).toMatchObject(draft);
});

// The search alone is 800 characters long, 200 times four, so the title must have been cut to come
// out at 180.
test('the title of a draft can be saved, however long the search is', () => {
  const entry: Inspectable = { kind: 'quick_win', item: { ...win, query: 'why '.repeat(200) } };
  expect(buildDraftFromInspectable(entry, null).title).toHaveLength(180);
});

test('words leave what mentions them, also in the other pages of a pair', () => {
  const lists = { quickWins: [win], cannibalisation: [pair], findings: [finding] };
  // Filters first and then flattens the three lists into one, so a single list of ids shows both
  // what was kept and its order.
  const found = (words: string) =>
    inspectableList(filterOpportunities(lists, words)).map(({ item }) => item.id);
  // Blank words filter nothing.
  expect(found('  ')).toEqual(['w', 'p', 'f']);
  // Spaces around the word and its capitals don't count. The quick win matches by its query and
  // page, the pair only through "old-gas".
  expect(found(' GAS ')).toEqual(['w', 'p']);
  // The word stands only in the finding's detail, not in its title.
  expect(found('gone')).toEqual(['f']);
});

test('a page is held until its day, or for as long as its release is measured', () => {
  const hold = (frozen: object) => opportunityHold({ kind: 'quick_win', item: { ...win, ...frozen } });
  // With both a flag and a day given, the day is what gets shown.
  expect(hold({ frozen: true, frozenUntil: '2026-12-17' })).toBe('Held until 17 Dec 2026');
  expect(hold({ frozen: true })).toBe('Freeze active');
  // The plain record has no flag and a null day, so nothing holds it.
  expect(hold({})).toBeNull();
});
