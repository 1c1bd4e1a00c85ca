import { createHash, randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { atomicRenameWithRetry } from '#engine/storage/atomic-rename.ts';
import type { DataDirLayout } from '#engine/storage/data-dir.ts';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';

/** Keeps a page, picture or answer as evidence. Answers the hash by which it is named from then on. */
export async function saveEvidence(layout: DataDirLayout, content: string | Uint8Array): Promise<string> {
  const sha256 = createHash('sha256').update(content).digest('hex');
  const path = evidenceBlobPath(layout, sha256);
  const unfinished = `${path}.${randomUUID()}.partial`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  try {
    // The database that will name it outlasts a power cut, and the file would be there empty.
    await writeFile(unfinished, content, { mode: 0o600, flush: true });
    // Also over the same evidence from before, which it makes new: old evidence that nothing names is cleared away.
    await atomicRenameWithRetry(unfinished, path);
  } finally {
    await rm(unfinished, { force: true });
  }
  return sha256;
}
