/*
 * Checks how reports about the service become the one snapshot that the window shares, and which
 * failures count as its absence. The snapshot is a module variable, so it is set back to online
 * before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  getConnection,
  isOfflineFailure,
  reportConnection,
  reportOnline,
  reportUnavailable,
  subscribeConnection,
} from './connection.ts';

beforeEach(reportOnline);

test('an absence keeps its start and its reason until it is over', () => {
  vi.useFakeTimers({ now: 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const changed = vi.fn();
  onTestFinished(subscribeConnection(changed));

  reportUnavailable('offline', 'It stopped.');
  vi.setSystemTime(2000);
  // Phase and message are the same, so nobody is told and the start stays at 1000. The next report
  // has no message and keeps the earlier one, which makes it no change either.
  reportUnavailable('offline', 'It stopped.');
  reportConnection(false);
  expect(changed).toHaveBeenCalledTimes(1);
  reportConnection(true, 'starting');
  expect(getConnection()).toEqual({ phase: 'starting', message: 'It stopped.', since: 1000 });

  // The given state wins over `connected`. Being online clears start and message, so the next
  // absence begins at 2000 without a reason.
  reportConnection(false, 'online');
  reportUnavailable('restoring');
  expect(getConnection()).toEqual({ phase: 'restoring', message: null, since: 2000 });
  expect(changed).toHaveBeenCalledTimes(4);
});

test.each([
  ['maintenance', undefined, true],
  ['storage_unavailable', { reason: 'daemon_unavailable' }, true],
  ['storage_unavailable', { reason: 'locked' }, false],
  ['storage_unavailable', undefined, false],
  ['timeout', { reason: 'daemon_unavailable' }, false],
])('a failure %s with %o means that the service is away: %s', (code, details, isAway) => {
  expect(isOfflineFailure(code, details)).toBe(isAway);
});
