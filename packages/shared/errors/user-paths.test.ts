import { expect, test } from 'vitest';
import { withoutUserPaths } from './user-paths.ts';

test.each([
  ['/home/owner/x.db and /home/owner/y.db', '/home/owner', 'linux', '~/x.db and ~/y.db'],
  ['/Home/owner/x.db', '/home/owner', 'linux', '/Home/owner/x.db'],
  ['/etc/hosts', '/', 'linux', '/etc/hosts'],
  ['/etc/hosts', '', 'linux', '/etc/hosts'],
  ['C:\\Users\\owner\\x.db', 'C:\\Users\\owner', 'win32', '~\\x.db'],
  ['c:/users/OWNER/x.db', 'C:\\Users\\owner', 'win32', '~/x.db'],
  ['{"file":"C:\\\\Users\\\\owner\\\\x.db"}', 'C:\\Users\\owner', 'win32', '{"file":"~\\\\x.db"}'],
  ['C:\\Users\\a+b\\x.db C:\\Users\\aab', 'C:\\Users\\a+b', 'win32', '~\\x.db C:\\Users\\aab'],
  ['C:\\Windows', 'C:\\', 'win32', 'C:\\Windows'],
])('%s of the home folder "%s" on %s reads %s', (text, home, platform, expected) => {
  expect(withoutUserPaths(text, home, platform)).toBe(expected);
});
