import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { APP_ROOT } from './app-root.ts';

/** The bundled command-line program of this checkout, which also runs the service; null when it has not been built. */
export function resolveDefaultCliEntry(): string | null {
  const path = join(APP_ROOT, 'cli/dist/cli.js');
  return existsSync(path) ? path : null;
}
