import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_9: SchemaStep = {
  version: 9,
  name: 'v_triage_inbox: one site crawl entry per site and problem',
  // The views follow from their current definitions; only the version moves.
  up: () => {},
};
