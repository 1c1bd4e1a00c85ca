import { expect, test } from 'vitest';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { findShortDrive } from './backup-room.ts';

test('a drive with room for one more backup, but not for many, is found', async () => {
  const manager = await openWorkspace();
  const backup = { folder: temporaryFolder(), bytes: 1_000_000_000 };
  const shortWith = (free: number | null) => findShortDrive(manager, backup, () => free);
  expect(shortWith(1_100_000_000)).toMatchObject({ folder: backup.folder });
  expect(shortWith(3_000_000_000)).toBeNull();
  expect(shortWith(null)).toBeNull();
});
