import { expect, test } from 'vitest';
import { rulesetHash, type SegmentRules } from './segment-rules.ts';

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
