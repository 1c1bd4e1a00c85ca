import { expect, test } from 'vitest';
import { SERVER_INSTRUCTIONS } from './server-instructions.ts';

test('the instructions are a title, three boundary rules and twenty operating rules, a line each', () => {
  const shape = SERVER_INSTRUCTIONS.split('\n').map((line) => /^(- |[A-Z ()]+:$|$)/.exec(line)?.[0].trim());
  const items = (count: number) => Array.from({ length: count }, () => '-');
  const heading = expect.stringMatching(/:$/);
  expect(shape).toEqual([undefined, '', heading, ...items(3), '', heading, ...items(20)]);
});

test('agents are told how many views there are, and each name in order', () => {
  expect(SERVER_INSTRUCTIONS).toContain('19 curated views: v_sites, v_triage_inbox, v_gsc_daily, ');
  expect(SERVER_INSTRUCTIONS).toContain('v_visibility, v_spend_ledger. Read drumel://schema/views ');
});
