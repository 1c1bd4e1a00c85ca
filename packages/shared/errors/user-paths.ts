import { homedir } from 'node:os';
import { posix, win32 } from 'node:path';

/** The text with the user's home folder written as "~". */
export function withoutUserPaths(
  text: string,
  home: string = userHome(),
  platform: string = process.platform,
): string {
  const paths = platform === 'win32' ? win32 : posix;
  // A container's home can be "/": a root is no home, and masking it would turn every slash into "~".
  if (home === paths.parse(home).root) return text;
  if (platform !== 'win32') return text.replaceAll(home, '~');
  const pieces = home.split(/[\\/]+/).filter((piece) => piece !== '');
  if (pieces.length === 0) return text;
  return text.replace(new RegExp(pieces.map(RegExp.escape).join('[\\\\/]+'), 'gi'), '~');
}

/** Empty for a user without one: asking then throws, and words about a failure must not fail themselves. */
export function userHome(): string {
  try {
    return homedir();
  } catch {
    return '';
  }
}
