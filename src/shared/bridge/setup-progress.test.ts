import { expect, test } from 'vitest';
import { decideSetupLaunch, newSetupProgress, parseSetupProgress } from './setup-progress.ts';

const NOW = '2026-12-09T01:02:03.000Z';
const UID = 'ABCDEF01-2345-7890-abcd-ef0123456789';
const record = { ...newSetupProgress(NOW), steps: { welcome: 'done' }, firstSiteUid: UID };

test.each<[object, object]>([
  [{}, record],
  [{ currentStep: 'finish' }, { ...record, currentStep: 'welcome' }],
  [
    { steps: { site: 'done', keys: 'maybe', extra: 'skipped', google: 'skipped' } },
    { ...record, steps: { site: 'done', google: 'skipped' } },
  ],
  [{ steps: ['done'] }, { ...record, steps: {} }],
  [{ origin: 'existing', note: 'mine' }, record],
  [{ updatedAt: null }, record],
  [
    { startedAt: 5, updatedAt: undefined },
    { ...record, startedAt: '1970-01-01T00:00:00.000Z', updatedAt: '1970-01-01T00:00:00.000Z' },
  ],
])('what is wrong in a record is left out or made up for: %j', (given, expected) => {
  expect(parseSetupProgress({ ...record, ...given })).toEqual(expected);
});

test.each([{ version: '1' }, { version: 2 }, { status: 'in-progress' }])('%j is no record', (given) => {
  expect(parseSetupProgress({ ...record, ...given })).toBeNull();
});

test.each([null, 7, 'in_progress', [record]])('%j is no record either', (raw) => {
  expect(parseSetupProgress(raw)).toBeNull();
});

test('a site is remembered by its id alone', () => {
  for (const firstSiteUid of ['https://shop.example', UID.slice(1)])
    expect(parseSetupProgress({ ...record, firstSiteUid })).not.toHaveProperty('firstSiteUid');
});

test('the guide opens by itself where nothing is set up, and where it was left', () => {
  const completed = { ...newSetupProgress(NOW), status: 'completed' } as const;
  expect(decideSetupLaunch(null, null)).toEqual({ open: false, reason: 'unknown' });
  expect(decideSetupLaunch(null, 0)).toEqual({ open: true, reason: 'fresh_install' });
  expect(decideSetupLaunch(null, 1)).toEqual({ open: false, reason: 'existing_workspace' });
  expect(decideSetupLaunch(newSetupProgress(NOW), 3)).toEqual({ open: true, reason: 'in_progress' });
  expect(decideSetupLaunch(completed, 0)).toEqual({ open: false, reason: 'completed' });
});
