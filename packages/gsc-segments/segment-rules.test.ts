import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import towns from '#shared/localities/au-towns.json' with { type: 'json' };
import { RULE_VERSION, rulesetHash, type SegmentRules } from './segment-rules.ts';
import trades from './trade-searches.json' with { type: 'json' };

const rules: SegmentRules = {
  brandPattern: 'acme',
  brandFlags: 'i',
  serviceAreas: ['Perth', 'St Kilda'],
  serviceTerms: ['plumber'],
  isAbroad: false,
};

test('rules that sort alike have one hash, all others their own', () => {
  const hash = rulesetHash(rules);
  expect(rulesetHash({ ...rules, serviceAreas: ['st. kilda', 'PERTH ', 'perth', ' '] })).toBe(hash);
  const others: Partial<SegmentRules>[] = [
    { brandPattern: null },
    { brandPattern: 'Acme' },
    { brandFlags: '' },
    { serviceAreas: ['Perth'] },
    { serviceAreas: ['Perth', 'St Kilda', 'plumber'], serviceTerms: [] },
    { serviceTerms: [] },
    { isAbroad: true },
  ];
  const hashes = others.map((change) => rulesetHash({ ...rules, ...change }));
  expect(new Set([hash, ...hashes]).size).toBe(others.length + 1);
});

test('whoever changes a table raises the version of the rules, and writes both down here', () => {
  const words = trades.trades.map((trade) => trade.words);
  const tables = createHash('sha256').update(JSON.stringify([towns, regions, words]));
  expect({ version: RULE_VERSION, tables: tables.digest('hex').slice(0, 16) }).toEqual({
    version: '6',
    tables: '2785d69d015daa54',
  });
});
