import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** A new folder that goes when the test ends. Its path is short: socket addresses end near 107 characters. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'dml-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
