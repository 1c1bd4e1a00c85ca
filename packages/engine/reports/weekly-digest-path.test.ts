import { mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { weeklyDigestPath } from './weekly-digest-path.ts';

test('only a report file of the service itself is shown', () => {
  const root = temporaryFolder();
  const folder = join(root, 'reports');
  expect(weeklyDigestPath(folder, 'site', '2026-12-06')).toBeNull();

  mkdirSync(folder);
  // The SHA-256 of "site".
  const name = (day: string) =>
    `weekly-fbae041b02c41ed0fd8a4efb039bc780dd6af4a1f0c420f42561ae705dda43fe-${day}.html`;
  const report = join(folder, name('2026-12-06'));
  expect(weeklyDigestPath(folder, 'site', '2026-12-06')).toBeNull();
  writeFileSync(report, '');
  truncateSync(report, 1_048_576);
  expect(weeklyDigestPath(folder, 'site', '2026-12-06')).toBe(report);
  expect(weeklyDigestPath(folder, 'other', '2026-12-06')).toBeNull();

  symlinkSync(folder, join(root, 'link'));
  expect(weeklyDigestPath(join(root, 'link'), 'site', '2026-12-06')).toBeNull();
  symlinkSync(report, join(folder, name('2026-12-13')));
  expect(weeklyDigestPath(folder, 'site', '2026-12-13')).toBeNull();
  writeFileSync(join(folder, name('2026-2-06')), '');
  expect(weeklyDigestPath(folder, 'site', '2026-2-06')).toBeNull();

  truncateSync(report, 1_048_577);
  expect(weeklyDigestPath(folder, 'site', '2026-12-06')).toBeNull();
});
