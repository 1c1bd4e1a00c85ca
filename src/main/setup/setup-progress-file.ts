import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import { parseSetupProgress } from '#bridge/setup-progress.ts';
import { readPreferences, writePreferences } from '#engine/install/preference-file.ts';

export const SETUP_PREFS_FILENAME = 'first-run.json';

/** How far the setup guide has come; null before it began, and when the file can't be read. */
export function readSetupProgressFile(file: string): SetupProgress | null {
  return parseSetupProgress(readPreferences(file));
}

export function writeSetupProgressFile(file: string, progress: SetupProgress): void {
  writePreferences(file, progress);
}
