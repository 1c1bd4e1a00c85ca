/*
 * Holds that stageOf leaves out ', then check its pages' when a merged order that isn't deployed
 * has no live pages.
 */
import { expect, test } from 'vitest';
import { stageOf } from './stage-of.ts';

test('an order about no page in particular never asks for a check of its pages', () => {
  const merged = {
    status: 'merged',
    isDeployed: false,
    isBuilt: true,
    isAsked: false,
    outdated: null,
    verdict: null,
  } as const;
  expect(stageOf({ ...merged, live: [] }).reason).toBe(
    'The change is merged. Say on which day it reached the live site.',
  );
});
