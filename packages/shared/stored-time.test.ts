import { expect, test } from 'vitest';
import { isoUtcNow, utcDay, utcMonth } from './stored-time.ts';

test('a moment is stored on the UTC calendar, cut to its second', () => {
  const moment = new Date('2027-01-01T10:59:59.999+11:00');
  expect([isoUtcNow(moment), utcDay(moment), utcMonth(moment)]).toEqual([
    '2026-12-31T23:59:59Z',
    '2026-12-31',
    '2026-12',
  ]);
});
