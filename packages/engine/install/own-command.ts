import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { CLI_NAME } from '#shared/brand.ts';
import { isInside } from '../storage/is-inside.ts';
import { APP_ROOT } from './app-root.ts';
import { installedBuild } from './install-manifest.ts';
import { quotedPath } from './quoted-path.ts';

/**
 * What runs the command line from a folder: for readers of the window their home, where a new terminal opens. A checkout
 * has it by way of npm, which finds nothing to run outside of it, and is silent about that.
 */
export function ownCommand(folder = process.cwd()): string {
  if (installedBuild()) return CLI_NAME;
  // Windows' PowerShell would take npm's own script for it, which it refuses to run, or which swallows the "--".
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const place = isInside(folder, APP_ROOT) ? '' : `--prefix ${quotedPath(APP_ROOT)} `;
  return `${npm} ${place}run --silent ${CLI_NAME} --`;
}

/** What starts the application. Null where this process doesn't know, as in a test. */
export function ownApplication(): string[] | null {
  const installed = installedBuild();
  if (installed) return installed.appExecutable ? [installed.appExecutable] : null;
  const [, program = ''] = process.argv;
  const start = join(dirname(program), '../../scripts/start.ts');
  return basename(program) === 'cli.js' && existsSync(start) ? [process.execPath, start] : null;
}

/** Our texts name the installed command. For whoever reads them here, they name the one that works from a folder. */
export function withOwnCommand(text: string, folder?: string): string {
  return text.replaceAll(new RegExp(`(?<=\`|^Usage: )${CLI_NAME}(?= )`, 'g'), () => ownCommand(folder));
}
