import { expect, test } from 'vitest';
import { ownNameFinder, ownNames } from './own-name.ts';

test.each([
  ['Tidewell Plumbing Pty Ltd', 'tidewellplumbing.com.au', [], ['tidewellplumbing']],
  ['Smith & Sons', 'smithsons.com.au', [], ['smithandsons', 'smithsons']],
  ['Denton Dental', 'shop.denton.example', [], ['dentondental', 'denton']],
  ['Perth Plumbing', 'perthplumbers.com.au', [], []],
  ['Emergency Electricians Parramatta', 'sydneyelectrical.net.au', [], []],
  ['Gold Coast Air Conditioning Services', 'gcair.com.au', [], ['gcair']],
  ['Yallingup Surf School', 'yallingupsurfschool.com.au', ['Yallingup', 'surf school'], []],
  ['marlow.com.au', 'marlow.com.au', [], ['marlowcomau', 'marlow']],
])('%s at %s is known by %j', (name, domain, terms, names) => {
  expect(ownNames(name, domain, terms)).toEqual(names);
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
  expect(isForOwnName('somebody else')).toBe(false);
});
