import { expect, test } from 'vitest';
import { investigationInput } from './investigation.ts';

test.each([
  [{ exactPaths: ['/', '/hot-water'] }, null],
  [{ exactPaths: ['/'], days: 28 }, null],
  [{ days: 7 }, null],
  [{ exactPaths: ['/'], days: 7 }, 'Exact weekly follow-up paths require a 28-day comparison.'],
  [{ exactPaths: ['hot-water'] }, expect.any(String)],
  [{ exactPaths: [] }, expect.any(String)],
  [{ days: 21 }, expect.any(String)],
])('an investigation of %j', (choice, problem) => {
  const { error } = investigationInput.safeParse({ siteUid: 'site-1', ...choice });
  expect(error?.issues[0]?.message ?? null).toEqual(problem);
});
