import { expect, test } from 'vitest';
import { wordsOf } from '#gsc-segments/phrases.ts';
import { tradeFinder } from '#gsc-segments/trade-searches.ts';
import { namesPlace } from '../sites/typed-place.ts';
import { auditParts } from './audit-parts.ts';
import { auditPayload } from './audit-payload.ts';

const asked = { url: 'shop.example', trade: 'Roof restoration', locality: 'Joondalup, WA 6027' };

test.each<[locality: string, first: string, code: number]>([
  ['Joondalup, WA 6027', 'roof repairs joondalup', 9070554],
  ['joondalup wa', 'roof repairs joondalup', 9192265],
  ['Griffith (ACT), ACT 2603', 'roof repairs griffith', 9071948],
  ['Perth, WA', 'roof repairs perth', 1000676],
  ['Nowhere Much, TAS', 'roof repairs nowhere much', 20039],
  ['', 'roof repairs', 2036],
])('people in "%s" search for "%s"', (locality, first, code) => {
  const { queries, locationCode } = auditPayload({ ...asked, locality });
  expect([queries[0], locationCode]).toEqual([first, code]);
});

test.each<[url: string, place: string | null]>([
  ['https://www.facebook.com/coastalroofing', 'Facebook'],
  ['M.Facebook.com', 'Facebook'],
  ['fb.com/coastalroofing', 'Facebook'],
  ['m.me/coastalroofing', 'Facebook'],
  ['instagram.com/coastalroofing/', 'Instagram'],
  ['https://au.linkedin.com/company/coastal', 'LinkedIn'],
  ['https://sites.google.com/view/coastal', 'Google Sites'],
  ['linktr.ee/coastal', 'Linktree'],
  ['facebookmarketing.com.au', null],
  ['https://facebook.com.au.example/', null],
  ['myinstagram.com', null],
  ['https://coastal.example/?from=facebook.com', null],
])('whether %s is a page among everybody’s: %s', (url, place) => {
  const audit = () => auditPayload({ ...asked, url, freeOnly: true });
  if (place) expect(audit).toThrow(`its page on ${place} from`);
  else expect(audit().url).not.toContain('from=');
});

test('a search that is named twice is bought once', () => {
  expect(auditPayload({ ...asked, queries: ['Roofer', 'gutters', 'roofer '] }).queries).toEqual([
    'roofer',
    'gutters',
  ]);
});

test('a map is searched without the suburb, and only with a centre', () => {
  const grid = { centerLat: -31.745, centerLng: 115.766 };
  const parts = auditParts(auditPayload({ ...asked, ...grid }));
  expect(parts[1]).toMatchObject({ kind: 'maps_grid', keyword: 'roof repairs', gridSize: 5, radiusKm: 10 });
  expect(auditParts(auditPayload(asked))).toHaveLength(1);
  expect(auditParts(auditPayload({ ...asked, ...grid, freeOnly: true }))).toEqual([]);
  expect(() => auditPayload({ ...asked, centerLat: -31.745 })).toThrow('both coordinates');
  expect(() => auditPayload({ ...asked, centerLat: -86, centerLng: 1 })).toThrow('between -85 and 85');
});

test.each<[text: string, trade: string, names: boolean]>([
  ['Coastal Roofing Perth', 'Roof restoration', true],
  ['Dunmorrow Bricklayers', 'bricklaying', true],
  ['Home', 'Bricklaying', false],
  ['Candle makers of Hobart', 'Candle making', true],
  ['Lawn mowing', 'Lawyer', false],
  ['IT support in Geelong', 'IT', true],
  ['Kitchens in Geelong', 'IT', false],
  ['Café Roma', 'Cafe', true],
  ['Carpet cleaning', 'Car detailing', false],
  ['Phone repairs', 'Roof repairs', false],
])('whether "%s" names "%s"', (text, trade, names) => {
  expect(tradeFinder([trade])(wordsOf(text))).toBe(names);
});

test.each<[text: string, suburb: string, names: boolean]>([
  ['Plumber Mt. Waverley', 'Mount Waverley', true],
  ['Plumber Melbourne', 'Mount Waverley', false],
  ['O’Connor’s plumber', "O'Connor", true],
  ['Plumber | Brighton-Le-Sands', 'Brighton Le Sands', true],
  ['Haymarket Plumbing', 'Hay', false],
])('whether "%s" names %s', (text, suburb, names) => {
  expect(namesPlace(text, suburb)).toBe(names);
});
