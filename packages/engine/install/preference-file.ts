import { readFileSync } from 'node:fs';
import { saveWholeFile } from '../storage/save-whole-file.ts';

/** What a small file beside the window's own files remembers. One that can't be read counts as never written. */
export function readPreferences(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

export function writePreferences(file: string, preferences: object): void {
  saveWholeFile(file, `${JSON.stringify(preferences, null, 2)}\n`);
}
