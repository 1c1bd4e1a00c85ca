/*
 * Pins down where logs go: first the state folder that each platform and environment gives, then
 * the choice between that folder and one inside the data directory. The second test sets its
 * environment before it asks for a path, because arguments left out fall back to the process's
 * own.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { pretendEnv } from '#test/support/pretend.ts';
import { defaultDataDir, standardDataDir } from '../storage/data-dir.ts';
import { defaultStateDir, isDefaultDataDir, logPathFor } from './log-paths.ts';

// Values are trimmed, so a blank LOCALAPPDATA falls back to the home folder. A relative
// XDG_STATE_HOME such as "state" is passed over.
test.each<[string, NodeJS.ProcessEnv, string]>([
  ['darwin', { XDG_STATE_HOME: '/state' }, '/home/me/Library/Logs/drumel'],
  ['win32', { LOCALAPPDATA: '  ' }, '/home/me/AppData/Local/drumel/logs'],
  ['win32', { LOCALAPPDATA: ' /local ' }, '/local/drumel/logs'],
  ['linux', { XDG_STATE_HOME: ' /state ' }, '/state/drumel'],
  ['linux', { XDG_STATE_HOME: 'state' }, '/home/me/.local/state/drumel'],
  ['freebsd', {}, '/home/me/.local/state/drumel'],
])('on %s with %o logs are in %s', (platform, env, folder) => {
  expect(defaultStateDir(env, platform, '/home/me')).toBe(folder);
});

test('only the user’s own data directory logs to the user’s state folder', () => {
  pretendEnv({ DRUMEL_DATA_DIR: '/checkout/data', XDG_STATE_HOME: undefined });
  const own = standardDataDir();
  expect(isDefaultDataDir(join(own, 'x/..'))).toBe(true);
  // Both sides take platform and home from the running machine, so this also holds where
  // XDG_STATE_HOME has no effect.
  expect(logPathFor(own, { XDG_STATE_HOME: '/state' })).toBe(
    join(defaultStateDir({ XDG_STATE_HOME: '/state' }), 'serve.log'),
  );
  expect(isDefaultDataDir(defaultDataDir())).toBe(false);
  expect(logPathFor()).toBe('/checkout/data/logs/serve.log');
});
