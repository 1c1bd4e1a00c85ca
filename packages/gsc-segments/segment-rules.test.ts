import { expect, test } from 'vitest';
import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import towns from '#shared/localities/au-towns.json' with { type: 'json' };
import { rulesetHash, type SegmentRules } from './segment-rules.ts';
import table from './trade-searches.json' with { type: 'json' };

const rules: SegmentRules = {
  brandPattern: 'acme',
  brandFlags: 'i',
  serviceAreas: ['Perth', 'St Kilda'],
  serviceTerms: ['plumber'],
  isAbroad: false,
};

test('rules that sort alike have one hash, all others their own', async () => {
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
  // The tables are read when the rules are loaded.
  for (const rows of [towns, regions, table.trades]) {
    rows.pop();
    hashes.push((await import(`./segment-rules.ts?${hashes.length}`)).rulesetHash(rules));
  }
  expect(new Set([hash, ...hashes]).size).toBe(hashes.length + 1);
});
