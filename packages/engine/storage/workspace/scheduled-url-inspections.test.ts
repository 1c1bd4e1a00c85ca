import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  completeScheduledUrlInspection,
  deferScheduledUrlInspection,
  getScheduledUrlInspection,
  listDueUrlInspections,
  listScheduledUrlInspections,
  scheduleUrlInspection,
} from './scheduled-url-inspections.ts';

const PAGE = 'https://bakery.example/';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-08-05T10:00:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  [{}, '2026-08-08T10:00:00Z'],
  [{ delayHours: 1 }, '2026-08-05T11:00:00Z'],
  [{ delayHours: -5 }, '2026-08-05T10:00:00Z'],
  [{ delayHours: 1, dueAt: '2026-09-01T00:00:00Z' }, '2026-09-01T00:00:00Z'],
])('an inspection booked with %j is due %s', (when, dueAt) => {
  const store = workspaceStore();
  const { id } = scheduleUrlInspection(store, {
    siteUid: siteIn(store),
    urls: [` ${PAGE} `, '', PAGE],
    ...when,
  });
  const booked = getScheduledUrlInspection(store, id);
  expect(booked).toMatchObject({ due_at: dueAt, urls_json: JSON.stringify([PAGE]), status: 'pending' });
  const secondBefore = new Date(Date.parse(dueAt) - 1000).toISOString().replace('.000', '');
  expect(listDueUrlInspections(store, secondBefore)).toEqual([]);
  expect(listDueUrlInspections(store, dueAt)).toEqual([booked]);
});

test('an inspection needs an address', () => {
  const store = workspaceStore();
  expect(() => scheduleUrlInspection(store, { siteUid: siteIn(store), urls: [' '] })).toThrow(
    expect.objectContaining({ code: 'invalid_input' }),
  );
});

test('a pending inspection can be put off; one that has ended stays', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const { id } = scheduleUrlInspection(store, { siteUid, urls: [PAGE] });
  expect(deferScheduledUrlInspection(store, id, '2026-08-09T00:00:00Z', 'Quota used up')).toMatchObject({
    due_at: '2026-08-09T00:00:00Z',
    error_message: 'Quota used up',
    status: 'pending',
  });
  const completed = completeScheduledUrlInspection(store, id, null);
  expect(completed).toMatchObject({ status: 'completed', result_json: null, error_message: null });
  expect(deferScheduledUrlInspection(store, id, '2027-01-01T00:00:00Z', 'Late')).toEqual(completed);
  expect(deferScheduledUrlInspection(store, 'uin_none', '', '')).toBeNull();
  expect(listDueUrlInspections(store, '2027-01-01T00:00:00Z')).toEqual([]);
  expect(listScheduledUrlInspections(store, { siteUid, status: 'completed', limit: 0 })).toEqual([completed]);
  expect(listScheduledUrlInspections(store, { workOrderId: 'wo_1' })).toEqual([]);
});

test('a list that is cut short keeps what is due last', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const [, second, third] = [1, 2, 3].map((delayHours) =>
    scheduleUrlInspection(store, { siteUid, urls: [PAGE], delayHours }),
  );
  expect(listScheduledUrlInspections(store, { siteUid, limit: 2 })).toEqual([second, third]);
});
