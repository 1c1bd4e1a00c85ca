import { type FileHandle, open } from 'node:fs/promises';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { EvidenceChunk } from '#shared/daemon-registry/outputs/evidence.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Stored } from '../service-context.ts';
import { visibleText } from './visible-text.ts';

const USUAL_BYTES = 16_384;
const MOST_BYTES = 65_536;
/** The longest character, so that every window gets further. */
const LEAST_BYTES = 4;

/** Reads a stretch of a stored page or answer as text, cut between characters. */
export async function readEvidence(
  { stores }: Stored,
  { sha256, offset: asked = 0, maxBytes = USUAL_BYTES }: DaemonInput<'evidence.read'>,
): Promise<EvidenceChunk> {
  await using file = await openEvidence(evidenceBlobPath(stores.layout, sha256));
  const { size: totalBytes } = await file.stat();
  const length = Math.min(Math.max(maxBytes, LEAST_BYTES), MOST_BYTES);
  const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, Math.min(asked, totalBytes));
  const read = buffer.subarray(0, bytesRead);
  const isEnd = asked + bytesRead >= totalBytes;
  const start = asked === 0 ? 0 : firstCharacter(read);
  const end = isEnd ? read.length : lastWholeCharacter(read);
  const decoded = new TextDecoder('utf-8', { ignoreBOM: true }).decode(read.subarray(start, end));
  const { text, stripped } = visibleText(decoded);
  return {
    sha256: sha256.toLowerCase(),
    offset: asked + start,
    nextOffset: isEnd ? null : asked + end,
    totalBytes,
    encoding: 'utf-8',
    untrustedText: text,
    flags: [
      ...(Object.values(stripped).some((count) => count > 0) ? ['hidden_characters'] : []),
      ...(decoded.includes('\uFFFD') ? ['not_all_text'] : []),
    ],
    stripped,
  };
}

async function openEvidence(path: string): Promise<FileHandle> {
  try {
    return await open(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    throw new AppError('not_found', 'That evidence is not on this computer.');
  }
}

/** Past the rest of a character that began before the window. */
function firstCharacter(bytes: Uint8Array): number {
  const start = bytes.findIndex((byte) => !isContinuation(byte));
  return start > 0 && start < LEAST_BYTES ? start : 0;
}

/** Before a character that ends after the window. */
function lastWholeCharacter(bytes: Uint8Array): number {
  const last = bytes.findLastIndex((byte) => !isContinuation(byte));
  const lead = bytes[last] ?? 0;
  const length = lead >= 0xf0 ? 4 : lead >= 0xe0 ? 3 : lead >= 0xc0 ? 2 : 1;
  return last > 0 && last + length > bytes.length ? last : bytes.length;
}

function isContinuation(byte: number): boolean {
  return (byte & 0xc0) === 0x80;
}
