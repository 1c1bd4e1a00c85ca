import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { createPrivateFolder } from '../storage/private-folder.ts';

/** What a small file beside the window's own files remembers. One that can't be read counts as never written. */
export function readPreferences(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

/** Replaces the whole file, so that a reader finds the old one or the new one. */
export function writePreferences(file: string, preferences: object): void {
  createPrivateFolder(dirname(file));
  const unfinished = `${file}.${process.pid}.tmp`;
  writeFileSync(unfinished, `${JSON.stringify(preferences, null, 2)}\n`, { mode: 0o600 });
  renameSync(unfinished, file);
}
