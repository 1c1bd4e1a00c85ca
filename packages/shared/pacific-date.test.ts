import { expect, test } from 'vitest';
import { pacificDateOf } from './pacific-date.ts';

test.each([
  ['2026-01-02T07:59:59Z', '2026-01-01'],
  ['2026-01-02T08:00:00Z', '2026-01-02'],
  ['2026-07-02T07:00:00Z', '2026-07-02'],
])('Search Console reports %s under %s', (instant, day) => {
  expect(pacificDateOf(new Date(instant))).toBe(day);
});
