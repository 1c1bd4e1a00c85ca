/*
 * Checks which searches `ownNameFinder` takes for a business's own name or domain. The first table
 * pairs names and domains with searches to accept and to refuse, the second varies the spelling of
 * one name, and the last test bounds the work that a long name takes.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { ownNameFinder } from './own-name.ts';

// An empty fourth column means that neither the name nor the domain tells the business from
// others.
test.each([
  ['Tidewell Plumbing Pty Ltd', 'tidewellplumbing.com.au', [], 'tidewell plumbing', 'plumbing'],
  ['Smith & Sons', 'smithsons.com.au', [], 'smith sons', 'smith'],
  ['Denton Dental', 'shop.denton.example', [], 'denton', 'dental'],
  ['Perth Plumbing', 'perthplumbers.com.au', [], '', 'perth plumbing|perth plumbers'],
  ['Perth Carpentry', 'perthdentistry.com.au', [], '', 'perth carpentry|perth dentistry'],
  ['Perth Chiropractic', 'a.example', [], '', 'perth chiropractic'],
  ['St Kilda Dental', 'mtdruittdental.com.au', [], '', 'st kilda dental|mt druitt dental'],
  ['Chermside Dental', 'harrisondental.com.au', [], 'harrison dental', 'chermside dental'],
  ['Emergency Electricians Parramatta', 'sydneyelectrical.net.au', [], '', 'sydney electrical'],
  [
    'Gold Coast Air Conditioning Services',
    'gcair.com.au',
    [],
    'gcair',
    'gold coast air conditioning services',
  ],
  ['Yallingup Surf School', 'a.example', ['Yallingup', 'surf school'], '', 'yallingup surf school'],
  ['marlow.com.au', 'marlow.com.au', [], 'marlow|marlow.com.au', 'com au'],
  ['House of Hair', 'hoh.example', [], 'house of hair ballarat', 'hair'],
])('%s at %s, which serves %j, is searched for as %s, and not as %s', (name, domain, terms, own, others) => {
  const isForOwnName = ownNameFinder({ name, domain }, terms);
  // Splitting an empty column still gives one empty string, which is left out. Comparing lists
  // makes a failure name the searches that went wrong.
  expect(own.split('|').filter((query) => query !== '' && !isForOwnName(query))).toEqual([]);
  expect(others.split('|').filter(isForOwnName)).toEqual([]);
});

test.each([
  ['Smith & Sons Plumbing', 'smith & sons plumbing', 'smith and sons plumbing phone'],
  ['Salt + Pepper Hair', 'salt and pepper hair', 'salt+pepper hair'],
  ["O'Marlow's", "o'marlow's", 'o’marlows dental'],
  ['Wattle-Bank 24/7', 'wattlebank 24/7', 'wattle bank 24 7'],
  ['Bright.Spark', 'bright spark', 'bright.spark electrical'],
  ['Café Séraphine', 'café séraphine', 'cafe seraphine menu'],
])('%s is found however it is written', (name, ...queries) => {
  const isForOwnName = ownNameFinder({ name, domain: 'a.example' }, []);
  expect(queries.filter((query) => !isForOwnName(query))).toEqual([]);
  // Guards against a finder that passes by accepting everything.
  expect(isForOwnName('somebody else')).toBe(false);
});

test('services that overlap hold up no name that is made of them', async () => {
  // The closing "q" keeps the known parts from reaching the end. Each "haircut" can be read whole
  // or as "hair" and "cut", so trying all the ways would double with each of the eleven.
  const name = `${'haircut'.repeat(11)}q`;
  const read = () => ownNameFinder({ name, domain: 'a.example' }, ['hair', 'cut', 'haircut', 'hair cut']);
  expect(await processorTime(read)).toBeLessThan(1000);
});
