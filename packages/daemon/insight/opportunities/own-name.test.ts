import { expect, test } from 'vitest';
import { ownNames } from './own-name.ts';

test.each([
  ['Tidewell Plumbing Pty Ltd', 'tidewellplumbing.com.au', [], ['tidewellplumbing']],
  ['Smith & Sons', 'smithsons.com.au', [], ['smithandsons', 'smithsons']],
  ['Denton Dental', 'shop.denton.example', [], ['dentondental', 'denton']],
  ['Perth Plumbing', 'perthplumbers.com.au', [], []],
  ['Emergency Electricians Parramatta', 'sydneyelectrical.net.au', [], []],
  ['Gold Coast Air Conditioning Services', 'gcair.com.au', [], ['gcair']],
  ['Yallingup Surf School', 'yallingupsurfschool.com.au', ['Yallingup', 'surf school'], []],
  ['marlow.com.au', 'marlow.com.au', [], ['marlow']],
])('%s at %s is known by %j', (name, domain, terms, names) => {
  expect(ownNames(name, domain, terms)).toEqual(names);
});
