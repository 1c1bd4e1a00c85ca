/*
 * Follows one cached answer from being overwritten, through its last valid moment, to expiry and
 * deletion, with the store's clock moved by hand.
 */
import { expect, test } from 'vitest';
import { spendStore } from '#test/support/spend-store.ts';
import { getCache, pruneExpiredCache, setCache } from './provider-cache.ts';

const answer = {
  cacheKey: 'key',
  namespace: 'serp_organic',
  endpoint: '/v3/serp',
  paramsJson: '{}',
  responseData: { items: [1] },
  costMicros: 2000,
};

// Less than a day is raised to one day, while 1.5 days count in full as 36 hours.
test.each([
  [0, '2026-12-02T10:00:00Z'],
  [0.5, '2026-12-02T10:00:00Z'],
  [1.5, '2026-12-02T22:00:00Z'],
])('an answer kept for %s days is served until %s', (ttlDays, expires_at) => {
  const spend = spendStore();
  spend.useClock(() => new Date('2026-12-01T10:00:00.999Z'));
  // The second save must replace the data and also the 90 days, or the answer would outlive the
  // expected expiry.
  setCache(spend, { ...answer, responseData: 'earlier', ttlDays: 90 });
  setCache(spend, { ...answer, ttlDays });
  const cached = { data: { items: [1] }, created_at: '2026-12-01T10:00:00Z', expires_at, cost_micros: 2000 };
  spend.useClock(() => new Date(Date.parse(expires_at) - 1));
  expect(getCache(spend, 'key')).toEqual(cached);
  spend.useClock(() => new Date(expires_at));
  expect(getCache(spend, 'key')).toBeNull();
  expect(getCache(spend, 'key', true)).toEqual(cached);
  expect(pruneExpiredCache(spend, expires_at)).toBe(1);
  expect(getCache(spend, 'key', true)).toBeNull();
});
