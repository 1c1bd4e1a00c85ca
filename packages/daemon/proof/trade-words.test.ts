/*
 * Pins both sets of trade words to fixed digests, so that a word added to, dropped from or changed
 * in either set fails here.
 */
import { expect, test } from 'vitest';
import { digestOf } from '#engine/storage/workspace/deleted-records.ts';
import { LATER_TRADE_WORDS, TRADE_WORDS } from './trade-words.ts';

const WHAT_TO_DO = `A stored job is known by what these words left of it. With other words here, an export that is imported again
brings some of its jobs a second time. Give new words a set of their own, and have \`anonymousJob\` read each row without them too.`;

test.each([
  ['first', TRADE_WORDS, 'Q5MZVPaNAg9B8OgMMFjTSKAjIwJrWQLTEDULL-fNCFU'],
  ['later', LATER_TRADE_WORDS, 'UEsa16yxhwMq4jDCnvjviQ6pbaVS37qByxtE0sTD1Zk'],
])('the %s trade words are those by which jobs were stored', (_, words, stored) => {
  // Sorting comes first, so moving words about within a set changes nothing.
  expect(digestOf(...[...words].sort()), WHAT_TO_DO).toBe(stored);
});
