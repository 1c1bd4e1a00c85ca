/*
 * Pins the layout of the instruction text, the view list filled into it and what must fit into its
 * first 4096 characters.
 */
import { expect, test } from 'vitest';
import { SERVER_INSTRUCTIONS } from './server-instructions.ts';

test('the instructions are a title, three boundary rules and twenty operating rules, a line each', () => {
  // A bullet gives "-", a blank line "", a heading itself and the title undefined. A line break
  // inside a rule would add another undefined and fail.
  const shape = SERVER_INSTRUCTIONS.split('\n').map((line) => /^(- |[A-Z ()]+:$|$)/.exec(line)?.[0].trim());
  const items = (count: number) => Array.from({ length: count }, () => '-');
  const heading = expect.stringMatching(/:$/);
  expect(shape).toEqual([undefined, '', heading, ...items(3), '', heading, ...items(20)]);
});

test('agents are told how many views there are, and each name in order', () => {
  // The number follows ALLOWED_QUERY_VIEWS, so adding or removing a view means changing it here.
  expect(SERVER_INSTRUCTIONS).toContain('19 curated views: v_sites, v_triage_inbox, v_gsc_daily, ');
  expect(SERVER_INSTRUCTIONS).toContain('v_visibility, v_spend_ledger. Read drumel://schema/views ');
});

test("what keeps an agent's work safe comes within the 4 KB that every program passes on", () => {
  const passedOn = SERVER_INSTRUCTIONS.slice(0, 4096);
  // The second phrase opens the seventh operating rule, so the six before it fit as well.
  for (const rule of ['read the outcome with work_order_submission', 'Never make up a business fact'])
    expect(passedOn).toContain(rule);
});
