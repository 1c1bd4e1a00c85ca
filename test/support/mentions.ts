import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

/**
 * The files in a service's data directory that hold one of some texts, each with that text. Another process reads them:
 * once this one closed a database file that it read itself, its service would have lost its locks on it.
 */
export function mentions(dataDir: string, texts: readonly string[]): [file: string, text: string][] {
  const script = join(import.meta.dirname, 'find-texts.ts');
  return JSON.parse(execFileSync(process.execPath, [script, dataDir, ...texts], { encoding: 'utf8' }));
}
