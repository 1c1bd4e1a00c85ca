import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';

/**
 * Stands in for one of the system's programs, and hides all others: notes its arguments, then does what the
 * shell script says. Answers a way to read the arguments of its last run.
 */
export function installTool(name: string, script: string): () => string[] {
  const folder = mkdtempSync(join(tmpdir(), 'tools-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/args'\n${script}\n`);
  chmodSync(join(folder, name), 0o755);
  vi.stubEnv('PATH', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  return () => readFileSync(join(folder, 'args'), 'utf8').trimEnd().split('\n');
}
