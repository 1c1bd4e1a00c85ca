import { expect, test, vi } from 'vitest';
import { uuidv7 } from './uuidv7.ts';

test('identifiers carry their moment in front, so they sort by time', () => {
  vi.useFakeTimers({ now: new Date('2026-12-08T14:05:09.123Z'), toFake: ['Date'] });
  const first = uuidv7();
  vi.advanceTimersByTime(1);
  const second = uuidv7();
  vi.useRealTimers();
  expect(first).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  expect(parseInt(first.replace('-', '').slice(0, 12), 16)).toBe(Date.parse('2026-12-08T14:05:09.123Z'));
  expect(second > first).toBe(true);
});
