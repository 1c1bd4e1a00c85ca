/*
 * Checks what may be saved for an experiment: a hypothesis of 1 to 500 characters once trimmed, or
 * null, and a revision of 64 lowercase hex digits.
 */
import { expect, test } from 'vitest';
import { siteExperimentSaveInput } from './site-experiments.ts';

const save = { siteUid: 'site-1', releaseId: 3, hypothesis: null, revision: '0f'.repeat(32) };

test.each([
  [`  ${'a'.repeat(500)}\n`, 'a'.repeat(500)],
  [null, null],
  ['a'.repeat(501), undefined],
  [' \n ', undefined],
])('a hypothesis is trimmed before it is measured', (hypothesis, saved) => {
  // A failed parse has no data, hence undefined, while null passes through.
  expect(siteExperimentSaveInput.safeParse({ ...save, hypothesis }).data?.hypothesis).toBe(saved);
});

test.each(['0F'.repeat(32), '0f'.repeat(31)])('no revision: %j', (revision) => {
  expect(siteExperimentSaveInput.safeParse({ ...save, revision }).success).toBe(false);
});
