import { createHash } from 'node:crypto';
import { readTextIfPresent } from '../storage/read-text.ts';

/** Tells the builds of a program apart: its entry script names the files of the build. Null where there is none. */
export function buildOf(entryPath: string | null | undefined): string | null {
  const script = entryPath ? readTextIfPresent(entryPath) : null;
  return script === null ? null : createHash('sha256').update(script).digest('hex').slice(0, 12);
}
