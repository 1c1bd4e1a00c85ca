import { join } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import type { DataDirLayout } from './data-dir.ts';

/** Where the evidence with this hash is kept. Nothing but a whole hash ever becomes part of a path. */
export function evidenceBlobPath({ evidenceBlobsDir }: DataDirLayout, sha256: string): string {
  const hash = sha256.toLowerCase();
  if (!/^[0-9a-f]{64}$/.test(hash)) {
    throw new AppError('invalid_input', 'Evidence is named by a SHA-256 hash of 64 hexadecimal digits.', {
      field: 'sha256',
    });
  }
  return join(evidenceBlobsDir, hash.slice(0, 2), hash);
}
