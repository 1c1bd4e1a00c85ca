import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Where a checkout keeps the bundled command-line program, which also runs the service. */
export const CLI_ENTRY = join('cli', 'dist', 'cli.js');

/** The command-line program of the checkout we run from, or null when it has not been built. */
export function resolveDefaultCliEntry(): string | null {
  const folders = [join(import.meta.dirname, '../../..'), process.cwd(), dirname(process.cwd())];
  return folders.map((folder) => join(folder, CLI_ENTRY)).find((path) => existsSync(path)) ?? null;
}
