import { expect, test } from 'vitest';
import { siteLearningSchema } from './site-learning.ts';

test('an agent learns how a watch moved, never what the owner watches', () => {
  const watch = { kind: 'page', row: 1, previous: null, current: { status: 'unreported', metrics: null } };
  const learningOf = (item: object) => ({
    siteUid: 'site-1',
    watches: {
      state: 'current',
      previousStart: '2026-11-16',
      previousEnd: '2026-11-22',
      currentStart: '2026-11-23',
      through: '2026-11-29',
      queryScope: 'country:aus',
      items: [item],
    },
    experiments: [],
    totalExperiments: 0,
    nextExperimentOffset: null,
  });
  expect(siteLearningSchema.safeParse(learningOf(watch)).error).toBeUndefined();
  expect(siteLearningSchema.safeParse(learningOf({ ...watch, value: '/prices' })).success).toBe(false);
});
